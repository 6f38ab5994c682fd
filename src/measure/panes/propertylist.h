#pragma once

#include "measure/document/measuredoc.h"
#include "measure/panes/propertygrid.h"

#include <QPointer>
#include <QTimer>

class Measuring;
class Shell;
struct ObjectValues;

// The grid of the property pane. Of one selected object it shows appearance, geometry, intensity and coordinates; of a
// custom object its label and custom values; of two objects what is measured between them. Edits apply at once.
class CPropertyList : public CPropertyGrid {
    Q_OBJECT
public:
    CPropertyList(Shell& shell, Measuring& measuring);
    void SetDocument(CMeasureDoc* document); // null: the window in front has none

protected:
    void showEvent(QShowEvent* event) override;

private:
    struct Groups {
        std::vector<PropertyRow> appearance, geometry, intensity, coordinates;
    };
    void OnDocChanged(const MeasureChange& change);
    void RefreshValueTexts(); // soon, and once for many changes
    void RefreshSelection();
    void ResetShown();
    Groups ShowObject(const Mobj& object);
    Groups ShowGroup(const MeasureGroup& group);
    Groups ShowPair(const Mobj& first, const Mobj& second);
    std::vector<PropertyRow> FillAppearanceGroup(const Mobj& object);
    std::vector<PropertyRow> FillCoordinateGroup(const QRect& image, const ObjectValues& values);
    PropertyRow LabelRow(const Mobj& object);
    PropertyRow AddGroupLabelProperty(const MeasureGroup& group);

    // Rows never keep an object: it can be gone by the time that they are edited. These are null once the selection
    // isn't the one shown.
    Mobj* ShownObject() const;
    MeasureGroup* FindSelectedGroup() const; // a custom object, whole and alone

    void ApplyAppearanceEdit(const std::function<void(Mobj&)>& edit);
    void ApplyGroupProperty(const std::function<void(MeasureGroup&)>& edit);
    void ApplyCoordinateEdit(int point, void (QPoint::*set)(int), int value);
    void OnEditName();
    void OnEditDialog();

    Shell& m_shell;
    Measuring& m_measuring;
    QPointer<CMeasureDoc> m_document;
    std::vector<Mobj*> m_shown; // pointers to compare, never dereferenced
    QTimer m_refresh;
    int m_point = 0; // of a point list, whose points are edited one at a time
};
