/*
 * Shows the measurement list of the front image beside a vertical toolbar, and registers this pane
 * and the options page of the list. Whenever the front view changes, ActivateMeasureDoc moves the
 * list and the change signal over to the new document. Changes of that document then enable the
 * exports and may bring panes forward, though not before the mouse and the tool are at rest. The
 * two switches in the toolbar show the state held by the shared Measuring object rather than one
 * of their own.
 */
#include "measure/panes/measurementpane.h"

#include "measure/panes/exportcommands.h"
#include "measure/panes/measurelayer.h"
#include "measure/panes/measurelist.h"
#include "measure/panes/measurelistpage.h"
#include "measure/panes/measureoptions.h"
#include "measure/panes/propertypane.h"
#include "measure/panes/register.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/icons.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QToolBar>

// The property pane comes forward whenever an object is added or selected.

CMeasurementPane::CMeasurementPane(Shell& shell, const CommandTable& table, Measuring& measuring)
    : m_shell(shell), m_table(table), m_measuring(measuring), m_list(new CMeasureList(measuring))
{
    auto* bar = new QToolBar;
    bar->setOrientation(Qt::Vertical);
    bar->setIconSize({16, 16});
    bar->layout()->setContentsMargins({});
    bar->layout()->setSpacing(0);
    AddActions(*bar);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(m_list);
    setFocusProxy(m_list);

    connect(m_list, &CMeasureList::OptionsWanted, this, &CMeasurementPane::ShowOptions);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CMeasurementPane::ActivateMeasureDoc);
    // FrontView::Changed tells only of later changes, so the present document is fetched here.
    // This has to follow AddActions, since it ends in EnableExports, which needs the filled
    // m_exports.
    ActivateMeasureDoc();
}

// Just high enough for the toolbar: the height belongs to the picture.
QSize CMeasurementPane::sizeHint() const
{
    // QToolBar is found as a child here, so the constructor must have put it into the layout
    // before the hint is asked for.
    return {QWidget::sizeHint().width(), findChild<QToolBar*>()->sizeHint().height()};
}

void CMeasurementPane::AddActions(QToolBar& bar)
{
    const auto add = [&](const char* icon, const char* text, std::function<void()> run) {
        QAction* action =
            bar.addAction(ProgramIcon(icon), glossan_string(text), this, [run = std::move(run)] { Guarded(run); });
        // The untranslated key becomes the object name, so an action can be found in the same way
        // in each language.
        action->setObjectName(QLatin1String(text));
        return action;
    };
    add("configure", "ids_settings", [this] { ShowOptions(); });
    // The action keeps a reference to its row, so the rows must outlive the pane. It also uses
    // m_doc without a test and relies on EnableExports to disable it while there is no document.
    for (const ExportRow& row : ExportRows())
        m_exports.push_back(add(row.icon, row.text, [this, &row] { row.run(m_shell, *m_doc, m_measuring); }));

    // Qt flips a checkable action before it emits triggered. The update therefore reads the real
    // state again: if the user cancels the log, the tick that the click has set goes away. It must
    // be connected after the command itself, which add() has done, because slots run in the order
    // of connection.
    const auto makeSwitch = [&](QAction* action, std::function<bool()> isOn) {
        action->setCheckable(true);
        const auto update = [action, isOn = std::move(isOn)] { action->setChecked(isOn()); };
        connect(action, &QAction::triggered, action, update); // it may have been cancelled
        // Keeps the tick right when the definitions change elsewhere, such as on the options page.
        connect(&m_measuring.Definitions(), &CustomDefinitions::Changed, action, update);
        update();
    };
    makeSwitch(add("document-export-table", "ids_csvplus", [this] { ToggleCsvLog(m_shell, m_measuring.Log()); }),
               [this] { return m_measuring.Log().IsEnabled(); });
    makeSwitch(add("view-list-tree", "ids_showsub", [this] { ToggleShowSubobj(); }),
               [this] { return m_measuring.Definitions().Get().showSubobj; });
}

void CMeasurementPane::ActivateMeasureDoc()
{
    // Otherwise a document that is no longer in front would still move panes, and one that comes
    // back would be connected twice.
    if (m_doc) m_doc->disconnect(this);
    m_doc = CurrentMeasureDoc(m_shell);
    m_list->ActivateMeasureDoc(m_doc);
    if (m_doc) connect(m_doc, &CMeasureDoc::Changed, this, &CMeasurementPane::OnDocChanged);
    EnableExports();
}

void CMeasurementPane::OnDocChanged(const MeasureChange& change)
{
    EnableExports();
    const bool isAdded = change.kind == MeasureChangeKind::Added;
    // A selection that has just become empty is no reason to bring up the property pane.
    const bool isSelected = change.kind == MeasureChangeKind::Selection && !m_doc->Selected().empty();
    // Annotations alone do not pin the list; one other object among those added is enough.
    const auto isListed = [](const Mobj* object) { return !IsAnnotation(object->GetShapeKind()); };
    if (isAdded && std::ranges::any_of(change.objects, isListed))
        WhenToolRests([this] {
            // By now another document may be in front, or none, so m_doc is tested again rather
            // than the one that sent the change.
            if (m_doc && m_doc->GetObjectCount() > 0) m_shell.PinPane(kId); // the user may have given it up
        });
    if ((isAdded || isSelected) && m_shell.GetServices().profile.Get(kAutoMeasurePane))
        WhenToolRests([this] {
            // Has to be read before ShowPane, which can move the focus. Without a focus widget,
            // isAncestorOf is false and nothing is restored.
            QWidget* const field = QApplication::focusWidget();
            m_shell.ShowPane(CPropertyPane::kId);
            if (isAncestorOf(field)) field->setFocus(); // the list may be covered now, and goes on selecting
        });
}

// A pane that opens moves the picture, which must not happen under a tool that draws or drags.
void CMeasurementPane::WhenToolRests(const std::function<void()>& action)
{
    constexpr int kPollInterval = 50; // ms
    // Even an idle tool waits for one interval. If the mouse is released after 120 ms, the checks
    // at 50 and 100 ms ask for another round and the action runs at about 150 ms. The lambda
    // copies the action, as the caller's is gone by then, and having the pane as context drops the
    // timer when the pane is destroyed.
    QTimer::singleShot(kPollInterval, this, [this, action] {
        const bool isBusy = QGuiApplication::mouseButtons() != Qt::NoButton || (m_doc && m_doc->ToolObject());
        isBusy ? WhenToolRests(action) : action();
    });
}

void CMeasurementPane::EnableExports()
{
    for (QAction* each : m_exports)
        each->setEnabled(m_doc && m_doc->GetObjectCount() > 0);
}

void CMeasurementPane::ShowOptions()
{
    ShowMeasureOptions(m_shell, m_table, CMeasureListPage::kTitle);
}

void CMeasurementPane::ToggleShowSubobj()
{
    // The flag is changed in a copy and the whole set handed back, so that all other definitions
    // go along as they are.
    DefinitionSet set = m_measuring.Definitions().Get();
    set.showSubobj = !set.showSubobj;
    m_measuring.Definitions().Set(std::move(set));
}

// The factories keep references to the table and to the measuring state, and run when a pane or
// page is made. Both must therefore live as long as the rows can be used.
void RegisterMeasureList(CommandTable& table, Measuring& measuring)
{
    constexpr Editions kEdition = Editions::Microscope;
    table.Add(PaneRow{.id = CMeasurementPane::kId,
                      .title = "ids_sheet",
                      .icon = "view-list-details",
                      .area = Qt::BottomDockWidgetArea,
                      .shownAtFirst = false,
                      .create = [&](Shell& shell) { return new CMeasurementPane(shell, table, measuring); },
                      .editions = kEdition,
                      .autoHide = true,
                      .windows = WindowKinds::Views()});
    const auto makePage = [&measuring](Shell& shell) {
        return new CMeasureListPage(measuring.Definitions(), shell.GetServices().edition.branding.app);
    };
    // ShowOptions names the page by this same title, so the two have to agree.
    table.Add(PreferenceRow{CMeasureListPage::kTitle, 400, makePage, kEdition, kMeasureOptions});
}
