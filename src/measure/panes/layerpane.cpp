#include "measure/panes/layerpane.h"

#include "base/failure.h"
#include "measure/panes/layers.h"
#include "measure/panes/measurelayer.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/icons.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QSignalBlocker>
#include <QToolBar>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

enum Column { Shown, Current, Name };

bool IsOtherLayer(const CMeasureDoc& doc, int row)
{
    return row >= 1 && row - 1 != doc.CurrentIndex();
}

// The toolbar; what works on a single row is in its menu as well.
constexpr struct {
    const char* icon;
    const char* text;
    bool ofRow;
    void (*run)(QWidget* parent, CMeasureDoc& doc, int row);
    bool (*enabled)(const CMeasureDoc& doc, int row);
} kActions[] = {
    {"list-add", "ids_new", true, [](QWidget* parent, CMeasureDoc& doc, int) { PromptNewLayer(parent, doc); },
     [](const CMeasureDoc&, int) { return true; }},
    {"list-remove", "ids_remove", true,
     [](QWidget* parent, CMeasureDoc& doc, int row) { PromptRemoveLayer(parent, doc, row - 1); }, IsOtherLayer},
    {"edit-rename", "ids_rename", true,
     [](QWidget* parent, CMeasureDoc& doc, int row) { PromptRenameLayer(parent, doc, row - 1); },
     [](const CMeasureDoc&, int row) { return row >= 1; }},
    {"view-visible", "ids_ltoolbarshow", true,
     [](QWidget*, CMeasureDoc& doc, int row) { doc.ToggleLayerVisible(row - 1); }, IsOtherLayer},
    {"dialog-ok", "ids_current", true, [](QWidget*, CMeasureDoc& doc, int row) { doc.SetCurrentLayer(row - 1); },
     [](const CMeasureDoc& doc, int row) { return row >= 0 && row - 1 != doc.CurrentIndex(); }},
    {"edit-clear-all", "ids_layerclearobjtip", false,
     [](QWidget* parent, CMeasureDoc& doc, int) { PromptClearObjects(parent, doc); },
     [](const CMeasureDoc& doc, int) { return doc.GetObjectCount() > 0; }},
    {"edit-delete", "ids_layercleartip", false,
     [](QWidget* parent, CMeasureDoc& doc, int) { PromptClearLayers(parent, doc); },
     [](const CMeasureDoc& doc, int) { return !doc.Layers().empty(); }},
};

} // namespace

CLayerPane::CLayerPane(Shell& shell) : m_list(new QTreeWidget)
{
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    for (const auto& row : kActions) {
        QAction* action = bar->addAction(ProgramIcon(row.icon), glossan_string(row.text), this,
                                         [this, &row] { Guarded([&] { row.run(this, *m_doc, Row()); }); });
        m_actions.push_back(action);
        if (row.ofRow) m_list->addAction(action);
    }
    m_list->setContextMenuPolicy(Qt::ActionsContextMenu);
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setRootIsDecorated(false);
    m_list->setHeaderLabels({glossan_string("ids_layer0"), glossan_string("ids_current"), glossan_string("ids_name")});
    m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    m_list->installEventFilter(this);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(m_list);

    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CLayerPane::UpdateActions);
    connect(m_list, &QTreeWidget::itemChanged, this, &CLayerPane::OnChecked);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, [this] { m_doc->SetCurrentLayer(Row() - 1); });
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CLayerPane::Follow);
    Follow(shell.GetFrontView().Get());
}

void CLayerPane::Follow(CScopeView* view)
{
    auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
    if (m_doc) m_doc->disconnect(this);
    m_doc = layer ? &layer->Document() : nullptr;
    if (m_doc)
        connect(m_doc, &CMeasureDoc::Changed, this, [this](const MeasureChange& change) {
            if (change.kind <= MeasureChangeKind::Current) Fill();
            if (change.kind == MeasureChangeKind::Added || change.kind == MeasureChangeKind::Removed) UpdateActions();
        });
    Fill();
}

// The rows stay where they are: this also runs while one of them is being clicked.
void CLayerPane::Fill()
{
    const QSignalBlocker blocker(m_list);
    const int rows = m_doc ? int(m_doc->Layers().size()) + 1 : 0;
    while (m_list->topLevelItemCount() > rows)
        delete m_list->takeTopLevelItem(m_list->topLevelItemCount() - 1);
    while (m_list->topLevelItemCount() < rows)
        m_list->addTopLevelItem(new QTreeWidgetItem);
    for (int row = 0; row < rows; ++row) {
        const CLayer* layer = row > 0 ? m_doc->Layers()[size_t(row) - 1].get() : nullptr;
        QTreeWidgetItem* item = m_list->topLevelItem(row);
        item->setCheckState(Shown, !layer || layer->IsVisible() ? Qt::Checked : Qt::Unchecked);
        item->setCheckState(Current, row - 1 == m_doc->CurrentIndex() ? Qt::Checked : Qt::Unchecked);
        item->setText(Name, layer ? layer->GetDisplayName() : BackgroundLayerName());
    }
    UpdateActions();
}

void CLayerPane::OnChecked(QTreeWidgetItem* item, int column)
{
    const int layer = m_list->indexOfTopLevelItem(item) - 1;
    const bool isChecked = item->checkState(column) == Qt::Checked;
    if (column == Shown && layer >= 0) m_doc->ToggleLayerVisible(layer);
    if (column == Current && isChecked) m_doc->SetCurrentLayer(layer);
    Fill(); // what can't be chosen is as before
}

int CLayerPane::Row() const
{
    const auto selected = m_list->selectedItems();
    return selected.isEmpty() ? -1 : m_list->indexOfTopLevelItem(selected.first());
}

void CLayerPane::UpdateActions()
{
    for (size_t i = 0; i < m_actions.size(); ++i)
        m_actions[i]->setEnabled(m_doc && kActions[i].enabled(*m_doc, Row()));
}

// The Delete key is for the selected layer here, not for the objects on the image. With Shift nothing is asked.
bool CLayerPane::eventFilter(QObject* watched, QEvent* event)
{
    const bool isKey = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    const auto* key = isKey ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key || key->key() != Qt::Key_Delete || !m_doc || Row() < 1) return QWidget::eventFilter(watched, event);
    event->accept();
    if (event->type() == QEvent::KeyPress)
        Guarded([&] {
            if (key->modifiers().testFlag(Qt::ShiftModifier))
                m_doc->RemoveLayer(Row() - 1);
            else
                PromptRemoveLayer(this, *m_doc, Row() - 1);
        });
    return true;
}
