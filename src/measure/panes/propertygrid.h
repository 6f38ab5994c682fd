#pragma once

#include "measure/objects/properties.h"

#include <QHash>
#include <QTreeWidget>

// A row of a property grid: a group of further rows, a read-only value, or one to edit.
struct PropertyRow {
    QString name;
    PropertyEditor editor = PropertyEditor::None;
    QVariant value{}; // invalid: the name takes the whole row
    int min = 0, max = 0;
    QStringList options{};
    QRgb automaticColor = 0; // what "Default" stands for
    QString toolTip{};
    std::function<void(const QVariant&)> apply{}; // takes an edited value; runs inside Guarded
    std::vector<PropertyRow> children{};
    bool expanded = false;     // at first; later as the user left rows of this name
    bool isLabelEntry = false; // a check box without "Yes" or "No"
};

PropertyRow MakePropertyRow(const SheetProperty& property, const Appearance& current, const Appearance& defaults);

// Something that labels can show.
struct LabelEntry {
    QString name;
    bool checked;
    std::function<void(bool checked)> setChecked;
};
// With a check box for each. Entries of one name share the box of the first.
PropertyRow MakeLabelRow(const std::vector<LabelEntry>& entries);

// Names and values to read and to edit. Its rows are set anew after every change of what it shows: those that are the
// same stay, with what the user is typing there.
class CPropertyGrid : public QTreeWidget {
    Q_OBJECT
public:
    explicit CPropertyGrid(QWidget* parent = nullptr);
    void SetPropertyGridLeftColumnPercent(int percent) { m_leftColumnPercent = percent; }
    void SetRows(std::vector<PropertyRow> rows);
    void EndEdit(bool apply); // closes the open editor, if there is one

signals:
    void Typing(); // a value that isn't applied yet

protected:
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    class Delegate;
    class Item;
    void Fill(QTreeWidgetItem& parent, std::vector<PropertyRow>& rows);
    void Edit(QTreeWidgetItem* item);
    void EditColor(Item& item);
    void OnItemChanged(QTreeWidgetItem* item);

    QHash<QString, bool> m_expanded; // by the names of rows that the user has expanded or collapsed
    int m_leftColumnPercent = 55;
};
