#include "count/resultpane.h"

#include "count/autodlg.h"
#include "count/countexport.h"
#include "count/optiondlgs.h"
#include "count/resultlist.h"
#include "measure/panes/exportcommands.h"
#include "measure/results/csv.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/progressdlg.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolBar>

using namespace Qt::StringLiterals;

static constexpr BoolSetting kShowObjects{"CountResult", "Object", true};

// The summary that most users look for first, and that no single row of the list shows.
static QString SummaryOf(const CountResult& result, CountResultDisplay display)
{
    if (!result.segmentation || result.categories.empty()) return {};
    QStringList parts;
    if (display != CountResultDisplay::AreaShares)
        parts << glossan_string("ids_objectsum", {QString::number(result.segmentation->objects.size())});
    for (const int category : result.segmentation->covered) {
        const QString& name = result.categories[size_t(category)].name;
        const QString numbered = u"%1 %2"_s.arg(glossan_string("ids_cate")).arg(category + 1);
        parts << glossan_string("ids_categorycovered", {name.isEmpty() ? numbered : name});
    }
    return parts.join("  "_L1);
}

CCountResultPane::CCountResultPane(Shell& shell, Counting& counting)
    : m_shell(shell), m_counting(counting), m_toolBar(new QToolBar), m_summary(new QLabel),
      m_list(new CMFCListCtrlCountResult(counting.services.profile)),
      m_showObjects(counting.services.profile.Get(kShowObjects))
{
    m_toolBar->setOrientation(Qt::Vertical);
    m_toolBar->setIconSize({16, 16});
    m_toolBar->layout()->setContentsMargins({});
    m_toolBar->layout()->setSpacing(0);
    AddActions();
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    auto* results = new QVBoxLayout;
    results->setSpacing(0);
    results->addWidget(m_summary);
    results->addWidget(m_list);
    layout->addLayout(results);
    m_summary->setWordWrap(true);
    m_summary->setMargin(3);
    setFocusProxy(m_list);

    connect(m_list, &CMFCListCtrlCountResult::SortWanted, this, [this](CountSort sort) {
        CurrentSort() = sort;
        RefreshResults();
    });
    connect(m_list, &CMFCListCtrlCountResult::SelectionChanged, this, [this] {
        if (m_layer) m_layer->ApplySegmentationResult(m_list->GetSelectedIds());
    });
    connect(&counting, &Counting::StateChanged, this, &CCountResultPane::UpdateActions);
    connect(&counting.calibration, &Calibration::Changed, this, &CCountResultPane::RefreshResults);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CCountResultPane::SetView);
    SetView(shell.GetFrontView().Get());
}

// Just high enough for the toolbar: the height belongs to the picture.
QSize CCountResultPane::sizeHint() const
{
    return {QWidget::sizeHint().width(), m_toolBar->sizeHint().height()};
}

void CCountResultPane::AddActions()
{
    using Test = std::function<bool()>;
    const auto add = [this](const char* icon, const char* text, std::function<void()> run, Test enabled,
                            Test checked = {}) {
        QAction* action = m_toolBar->addAction(ProgramIcon(icon), glossan_string(text), this, [this, run] {
            Guarded(run);
            UpdateActions();
        });
        action->setObjectName(QLatin1String(text));
        action->setCheckable(bool(checked));
        m_updates.push_back([=] {
            action->setEnabled(enabled());
            action->setChecked(checked && checked());
        });
        return action;
    };
    const Test hasSession = [this] { return m_layer && m_layer->HasSession(); };
    const Test hasChoice = [this] { return Display() != CountResultDisplay::AreaShares; };
    const Test hasRows = [this] { return m_list->Table().RowCount() > 0; };

    QAction* start = add(
        "count-auto", "ids_auto", [this] { OnCountAuto(m_shell, *m_layer); },
        [this] { return m_layer && m_layer->CanStartCount(); });
    m_updates.push_back([this, start] { start->setToolTip(CountAutoHint(m_layer)); });
    add(
        "process-stop", "ids_countend", [this] { m_layer->EndCount(); }, hasSession);
    m_toolBar->addSeparator();
    add(
        "count-split", "ids_objsplit", [this] { m_layer->SetSplitMode(!m_layer->IsSplitMode()); }, hasSession,
        [this] { return m_layer && m_layer->IsSplitMode(); });
    add(
        "select-rectangular", "ids_roi", [this] { m_layer->SetCountRoi(!m_layer->IsCountRoi()); },
        [this] { return !m_layer.isNull(); }, [this] { return m_layer && m_layer->IsCountRoi(); });
    m_toolBar->addSeparator();
    add(
        "format-list-ordered", "ids_object", [this] { SwitchDisplay(true); }, hasChoice,
        [this] { return m_showObjects; });
    add(
        "view-statistics", "ids_cate", [this] { SwitchDisplay(false); }, hasChoice, [this] { return !m_showObjects; });
    m_toolBar->addSeparator();
    add(
        "application-vnd.ms-excel", "ids_exportexcel", [this] { OnExportExcel(); }, hasRows);
    add(
        "text-csv", "ids_exportcsv", [this] { OnExportCsv(); }, hasRows);
    m_toolBar->addSeparator();
    add(
        "configure", "ids_settings", [this] { OnSettings(); }, [] { return true; });
}

void CCountResultPane::UpdateActions()
{
    for (const auto& update : m_updates)
        update();
}

void CCountResultPane::SetView(CScopeView* view)
{
    if (m_layer) m_layer->disconnect(this);
    m_layer = view ? view->FindLayer<CountLayer>() : nullptr;
    if (m_layer) connect(m_layer, &CountLayer::ResultChanged, this, &CCountResultPane::RefreshResults);
    RefreshResults();
}

CountResultDisplay CCountResultPane::Display() const
{
    if (m_counting.settings.segmentation.scene == CountScene::Phases) return CountResultDisplay::AreaShares;
    return m_showObjects ? CountResultDisplay::Objects : CountResultDisplay::Categories;
}

// Nothing while objects are being counted for another scene: as shares of area, grains would be wrong.
CountResult CCountResultPane::Result() const
{
    const CountResult result = m_layer ? m_layer->Result() : CountResult();
    const bool isOfScene = result.segmentation && result.segmentation->scene == m_counting.settings.segmentation.scene;
    return isOfScene ? result : CountResult();
}

void CCountResultPane::RefreshResults()
{
    Guarded([this] {
        const CountResult result = Result();
        m_summary->setText(SummaryOf(result, Display()));
        m_summary->setVisible(!m_summary->text().isEmpty());
        m_list->FillRows({Display(), result, m_counting.calibration.Units(),
                          m_layer ? m_layer->View().Source().Scale() : 0, CurrentSort()},
                         CurrentSort());
    });
    UpdateActions();
}

void CCountResultPane::SwitchDisplay(bool showObjects)
{
    if (std::exchange(m_showObjects, showObjects) == showObjects) return;
    m_counting.services.profile.Set(kShowObjects, showObjects);
    RefreshResults();
}

void CCountResultPane::OnSettings()
{
    const CountScene before = m_counting.settings.segmentation.scene;
    if (CCountGlobalDlg(m_shell.Window(), m_counting).exec() != QDialog::Accepted) return;
    if (m_counting.settings.segmentation.scene != before) m_objectsSort = CurrentSort() = {};
    emit m_counting.SettingsChanged();
    RefreshResults();
}

// Copies the data before the file dialog: the image may close behind it.
void CCountResultPane::OnExportExcel()
{
    const auto make = [table = m_list->Table(), session = m_layer->Counted()](Progress&) {
        return ExportCountResultsExcel(table, session->dulex_segm_outimg());
    };
    CountLayer* exported = m_layer;
    const QString path = AskExportPath(m_shell, ExcelFile());
    if (path.isEmpty()) return;
    SaveAndOpen(m_shell.Window(), path,
                RunWithProgress(m_counting.services.jobs, m_shell.Window(), glossan_string("ids_exportexcel"), make),
                [exported] { exported->MarkExported(); });
}

void CCountResultPane::OnExportCsv()
{
    const CountTable table = m_list->Table();
    CountLayer* exported = m_layer;
    const QString path = AskExportPath(m_shell, CsvFile());
    if (path.isEmpty()) return;
    SaveChosenFile(m_shell.Window(), path, ExportCountResultsCsv(table, m_counting.services.profile.Get(kCsvUtf8)));
    exported->MarkExported();
}
