#pragma once

#include "widgets/listctrlcy.h"

#include <map>

// The list of categories or of classes, edited in place: a check box, a name that a second click edits, and colours
// that a click offers to change. It only signals what the user asks for; its dialog changes the data and sets the rows
// again.
class CCountListCtrl : public CListCtrlCy {
    Q_OBJECT
public:
    struct ColorCell {
        QColor color, automatic;
    };
    struct Row {
        std::optional<bool> checked; // none: the row can't be edited
        QString name;
        QString shownName = name;
        std::map<int, ColorCell> colors{}; // by column
        std::map<int, QString> texts{};
    };

    explicit CCountListCtrl(std::initializer_list<const char*> titles); // "ids_" keys
    void SetRows(std::vector<Row> rows);                                // the selection stays

signals:
    void Checked(int row, bool checked);
    void Renamed(int row, const QString& name); // as typed, but not blank
    void ColorChosen(int row, int column, QRgb color);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    class Delegate;
    void CommitNameEdit(int row, const QString& name);
    void ShowColorPopup(const QModelIndex& index);
    const ColorCell* ColorAt(const QModelIndex& index) const;

    std::vector<Row> m_rows;
};
