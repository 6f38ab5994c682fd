#pragma once

#include "base/profile.h"

#include <QPointer>
#include <QWidget>

// Whether the pane comes to the front when an object is added or selected.
inline constexpr BoolSetting kAutoMeasurePane{"Settings", "AutoMeasurePane"};

class CMeasureDoc;
class CMeasureList;
class CommandTable;
class Measuring;
class QToolBar;
class Shell;
struct MeasureChange;

// The measurement list of the image in front, with a toolbar for its exports and options.
class CMeasurementPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 541;
    CMeasurementPane(Shell& shell, const CommandTable& table, Measuring& measuring);
    QSize sizeHint() const override;

private:
    void AddActions(QToolBar& bar);
    void ActivateMeasureDoc();
    void OnDocChanged(const MeasureChange& change);
    void EnableExports();
    void ShowOptions();
    void ToggleShowSubobj();
    void WhenToolRests(const std::function<void()>& action);

    Shell& m_shell;
    const CommandTable& m_table;
    Measuring& m_measuring;
    QPointer<CMeasureDoc> m_doc;
    CMeasureList* m_list;
    std::vector<QAction*> m_exports;
};
