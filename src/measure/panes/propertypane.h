#pragma once

#include "measure/document/measuredoc.h"
#include "measure/panes/measuring.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

class CPropertyGrid;
class QPushButton;
struct LabelChoice;
struct Property;
struct PropertyRow;

// Shows what is selected on the image in front: looks and points to change, and what is measured. Changes show on the
// image at once. Several objects share what they have in common, and two of them what is measured between them.
class CPropertyPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 551;
    explicit CPropertyPane(Measuring& measuring, QWidget* parent = nullptr);
    void Follow(CMeasureDoc* document); // null: the image in front has none
    QSize sizeHint() const override { return {280, 400}; }

protected:
    void showEvent(QShowEvent* event) override;

private:
    void OnChanged(const MeasureChange& change);
    void Refresh();
    void UseLook(); // of the selected object for new ones

    std::vector<PropertyRow> Lines();
    PropertyRow AppearanceLines();
    PropertyRow GroupLines();
    PropertyRow ValueLines();
    PropertyRow PointLines(const Mobj& object);
    PropertyRow NameLine(const QString& name, const std::function<void(const QString&)>& rename);
    std::optional<PropertyRow> ContentLine(const Mobj& object); // that a dialog edits
    std::vector<LabelChoice> LabelChoices();

    // Lines never keep an object: it can be gone by the time that they are used.
    const std::vector<Mobj*>& Selected() const { return m_document->Selected(); }
    Mobj* Single() const;              // null: there isn't exactly one
    MeasureGroup* SelectedOwn() const; // all of an own kind of object, and nothing else; null: it isn't so
    void ChangeAll(const std::function<void(Mobj&)>& change);
    void ChangeGroup(const std::function<void(MeasureGroup&)>& change);
    void MovePoint(int point, const std::function<void(QPoint& place)>& move);

    Measuring& m_measuring;
    CPropertyGrid* m_tree;
    QPushButton* m_useLook;
    QPointer<CMeasureDoc> m_document;
    QTimer m_refresh;
    int m_point = 0; // of a polygon, whose points are edited one at a time
};
