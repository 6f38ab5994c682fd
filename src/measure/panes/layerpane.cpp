/*
 * Shows a document's layers in a tree with check boxes, and offers what can be done with them in a
 * toolbar, a context menu and on the Delete key. Toolbar and menu are built from tables of
 * actions, each with a test for when it is enabled; the actions take a list row and turn it into a
 * layer index by subtracting 1. Changes go to the document, whose Changed signal refills the list.
 * The list then emits StateChanged, from which the toolbar buttons take their enabled state. The
 * pane gives the list a new document whenever the front view reports a change.
 */
#include "measure/panes/layerpane.h"

#include "measure/panes/layercommands.h"
#include "measure/panes/layerdlgs.h"
#include "measure/panes/measurelayer.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/checkboxes.h"
#include "widgets/icons.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QMenu>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

enum Column { Visible, Current, Name };
constexpr int kMinRowHeight = 20;

// Row 0 is the image, row k the layer k - 1.
struct RowAction {
    const char* text; // "ids_" key
    // The row is -1 when none is chosen, so an action that uses it needs an enabled test that
    // refuses -1.
    void (*run)(QWidget* parent, CMeasureDoc& doc, int row);
    bool (*enabled)(const CMeasureDoc& doc, int row);
    // Stays null in the context menu, which shows text alone.
    const char* icon = nullptr;
};

constexpr auto kNew = [](QWidget* parent, CMeasureDoc& doc, int) { PromptNewLayer(parent, doc); };
constexpr auto kRemove = [](QWidget* parent, CMeasureDoc& doc, int row) { PromptRemoveLayer(parent, doc, row - 1); };
constexpr auto kRename = [](QWidget* parent, CMeasureDoc& doc, int row) { PromptRenameLayer(parent, doc, row - 1); };
constexpr auto kToggle = [](QWidget*, CMeasureDoc& doc, int row) { doc.ToggleLayerVisible(row - 1); };
constexpr auto kMakeCurrent = [](QWidget*, CMeasureDoc& doc, int row) { doc.SetCurrentLayer(row - 1); };

constexpr auto kAlways = [](const CMeasureDoc&, int) { return true; };
constexpr auto kAnyRow = [](const CMeasureDoc&, int row) { return row >= 0; };
constexpr auto kAnyLayer = [](const CMeasureDoc&, int row) { return row >= 1; };
// The current layer is excluded: with CurrentIndex() 0, row 1 is refused and row 2 allowed. With
// -1, where the image itself is current, each layer passes.
constexpr auto kOtherLayer = [](const CMeasureDoc& doc, int row) { return row >= 1 && row - 1 != doc.CurrentIndex(); };

constexpr RowAction kToolbar[] = {
    {"ids_new", kNew, kAlways, "list-add"},
    {"ids_remove", kRemove, kOtherLayer, "list-remove"},
    {"ids_rename", kRename, kAnyLayer, "edit-rename"},
    {"ids_ltoolbarshow", kToggle, kOtherLayer, "view-visible"},
    {"ids_current", kMakeCurrent, kAnyRow, "dialog-ok"},
    {"ids_layercleartip", [](QWidget* parent, CMeasureDoc& doc, int) { ClearMeasureDocument(parent, doc, false); },
     [](const CMeasureDoc& doc, int) { return !doc.Layers().empty(); }, "edit-delete"},
    {"ids_layerclearobjtip", [](QWidget* parent, CMeasureDoc& doc, int) { ClearMeasureDocument(parent, doc, true); },
     [](const CMeasureDoc& doc, int) { return doc.GetObjectCount() > 0; }, "edit-clear-all"},
};

constexpr RowAction kContextMenu[] = {
    {"ids_menunewlayer", kNew, kAlways},       {"ids_rowremove", kRemove, kOtherLayer},
    {"ids_rowcurrent", kMakeCurrent, kAnyRow}, {"ids_rowshowhide", kToggle, kAnyLayer},
    {"ids_rowrename", kRename, kAnyLayer},
};

} // namespace

CLayerList::CLayerList()
{
    setFrameShape(QFrame::NoFrame);
    setRootIsDecorated(false);
    setHeaderLabels({glossan_string("ids_layer0"), glossan_string("ids_current"), glossan_string("ids_name")});
    headerItem()->setTextAlignment(Current, Qt::AlignCenter);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    CenterCheckBoxes(*this);
    // A new selection changes what the toolbar may do just as a change of the document does, so
    // both end in the same signal.
    connect(this, &QTreeWidget::itemSelectionChanged, this, &CLayerList::StateChanged);
    connect(this, &QTreeWidget::itemChanged, this, &CLayerList::OnChecked);
    connect(this, &QTreeWidget::itemDoubleClicked, this,
            [this](QTreeWidgetItem* item) { m_doc->SetCurrentLayer(indexOfTopLevelItem(item) - 1); });
}

// The selection is cleared because the same row would stand for a layer of another document.
// StateChanged is emitted even if nothing was selected, since the buttons also depend on the
// document itself.
void CLayerList::ActivateMeasureDoc(CMeasureDoc* doc)
{
    // Without this the former document would go on refilling the list. The pointer is already null
    // if that document has been deleted.
    if (m_doc) m_doc->disconnect(this);
    m_doc = doc;
    if (doc) connect(doc, &CMeasureDoc::Changed, this, &CLayerList::OnDocChanged);
    clearSelection();
    FillItems();
    emit StateChanged();
}

void CLayerList::OnDocChanged(const MeasureChange& change)
{
    using Kind = MeasureChangeKind;
    // Other kinds of change leave the rows alone but still have to reach the toolbar: the button
    // that clears objects depends on the object count.
    if (change.kind == Kind::Loaded || change.kind == Kind::Layers || change.kind == Kind::Current) FillItems();
    emit StateChanged();
}

// The items stay: this also runs while one of them is being clicked.
void CLayerList::FillItems()
{
    // Setting a check state emits itemChanged, which would run OnChecked and change the document
    // while its state is only being shown. The selection signal is silenced too, so callers that
    // may shorten the list emit StateChanged afterwards.
    const QSignalBlocker blocker(this);
    // Two layers make three rows. Without a document there are none, so the loop below never
    // touches m_doc.
    const int rows = m_doc ? int(m_doc->Layers().size()) + 1 : 0;
    const bool shrinks = topLevelItemCount() > rows;
    while (topLevelItemCount() > rows)
        delete takeTopLevelItem(topLevelItemCount() - 1);
    if (shrinks) clearSelection(); // the selected row would stand for another layer
    while (topLevelItemCount() < rows)
        addTopLevelItem(new QTreeWidgetItem);
    for (int row = 0; row < rows; ++row) {
        const CLayer* layer = row > 0 ? m_doc->Layers()[size_t(row) - 1].get() : nullptr;
        QTreeWidgetItem* item = topLevelItem(row);
        // The image has no layer object and its box is always checked.
        item->setCheckState(Visible, !layer || layer->IsVisible() ? Qt::Checked : Qt::Unchecked);
        // An index of -1 checks row 0, the image.
        item->setCheckState(Current, row - 1 == m_doc->CurrentIndex() ? Qt::Checked : Qt::Unchecked);
        item->setSizeHint(Name, {0, std::max(kMinRowHeight, fontMetrics().height())});
        item->setText(Name, layer ? layer->GetDisplayName() : GetBackgroundLayerName());
    }
}

// The item already shows the new mark when this runs, but the document decides. A click on the
// checked Current box, for instance, removes the mark, sets the same layer once more, and
// FillItems puts the mark back.
void CLayerList::OnChecked(QTreeWidgetItem* item, int column)
{
    const int layer = indexOfTopLevelItem(item) - 1;
    column == Visible ? m_doc->ToggleLayerVisible(layer) : m_doc->SetCurrentLayer(layer);
    FillItems(); // a box that can't change is as before
}

int CLayerList::SelectedRow() const
{
    const auto selected = selectedItems();
    return selected.isEmpty() ? -1 : indexOfTopLevelItem(selected.first());
}

void CLayerList::contextMenuEvent(QContextMenuEvent* event)
{
    if (!m_doc) return;
    // A menu opened with the mouse is for the row under the pointer, whether or not it is
    // selected; one opened from the keyboard is for the selected row. Below the last row this
    // gives -1.
    const int row = event->reason() == QContextMenuEvent::Mouse ? indexAt(event->pos()).row() : SelectedRow();
    QMenu menu(this);
    for (const RowAction& each : kContextMenu) {
        // The copied pointer ties the action to the document the menu was opened for, and turns
        // null if that document is deleted meanwhile. The row can be captured by reference because
        // exec() returns only after the menu is closed.
        const auto run = [&, doc = m_doc] {
            if (doc) Guarded([&] { each.run(this, *doc, row); });
        };
        menu.addAction(glossan_string(each.text), this, run)->setEnabled(each.enabled(*m_doc, row));
    }
    menu.exec(event->globalPos());
}

// The Delete key is for the selected layer here, not for the objects on the image. With Shift nothing is asked or said.
bool CLayerList::event(QEvent* event)
{
    const bool isKey = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    const auto* key = isKey ? static_cast<QKeyEvent*>(event) : nullptr;
    // The image's row and an empty selection leave the key to others.
    if (!key || key->key() != Qt::Key_Delete || !m_doc || SelectedRow() < 1) return QTreeWidget::event(event);
    // Accepting the ShortcutOverride keeps a shortcut on the same key from firing; Qt then sends
    // the key as a KeyPress, and only that one removes the layer.
    event->accept();
    if (event->type() == QEvent::KeyPress)
        Guarded([&] {
            const int layer = SelectedRow() - 1;
            if (!key->modifiers().testFlag(Qt::ShiftModifier))
                PromptRemoveLayer(this, *m_doc, layer);
            else if (layer != m_doc->CurrentIndex())
                m_doc->RemoveLayer(layer);
        });
    return true;
}

CLayerPane::CLayerPane(Shell& shell)
{
    auto* list = new CLayerList;
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    for (const RowAction& each : kToolbar) {
        // The table entry may be captured by reference since the tables are static. The action has
        // to be disabled while there is no document, because run gets Doc() dereferenced.
        QAction* action = bar->addAction(ProgramIcon(each.icon), glossan_string(each.text), this, [this, list, &each] {
            Guarded([&] { each.run(this, *list->Doc(), list->SelectedRow()); });
        });
        action->setObjectName(QLatin1String(each.text));
        connect(list, &CLayerList::StateChanged, action, [action, list, &each] {
            action->setEnabled(list->Doc() && each.enabled(*list->Doc(), list->SelectedRow()));
        });
    }
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(list);
    setFocusProxy(list);

    const auto activate = [list, &shell] { list->ActivateMeasureDoc(CurrentMeasureDoc(shell)); };
    connect(&shell.GetFrontView(), &FrontView::Changed, list, activate);
    // Comes last, so that the StateChanged it causes reaches the actions connected above and gives
    // them their first enabled state.
    activate();
}
