/*
 * Provides the dialogs that name a layer, show or hide layers, and choose one to make current or
 * remove. The naming and choosing dialogs only return an answer for the caller to apply, while
 * CLayerManageDlg changes the document itself on OK. Layers are identified by index, so rows and
 * combo box data follow the order of doc.Layers(), with -1 for the background.
 */
#include "measure/panes/layerdlgs.h"

#include "platform/glossan/glossan.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>

using namespace Qt::StringLiterals;

namespace {
constexpr int kCheckColumn = 1; // between the number and the name
constexpr int kMaxTypedLength = 62;
constexpr int kRowSpacing = 4; // else the check boxes touch each other
} // namespace

QString GetBackgroundLayerName()
{
    return glossan_string("ids_layerbackground");
}

CLayerNameDlg::CLayerNameDlg(QWidget* parent, const CMeasureDoc& doc, const QString& current)
    : CNameDlg(parent, {.title = u"Layer"_s, .text = current, .maxLength = kMaxTypedLength, .required = false},
               "IDD_LAYERNAME"),
      m_namesInUse{GetBackgroundLayerName()}
{
    for (const auto& layer : doc.Layers())
        m_namesInUse << layer->Name();
    // A layer that keeps its name doesn't clash with itself. Empty names are dropped too, so
    // leaving the field empty asks nothing.
    m_namesInUse.removeAll(current);
    m_namesInUse.removeAll(QString());
}

void CLayerNameDlg::accept()
{
    const bool isWanted = !m_namesInUse.contains(CNameDlg::Name()) ||
                          AskYesNo(this, glossan_string("ids_layersamename", {CNameDlg::Name()}), DefaultAnswer::No);
    // Answering No closes the dialog as cancelled rather than returning to the entry.
    done(isWanted ? Accepted : Rejected);
}

CLayerManageDlg::CLayerManageDlg(QWidget* parent, CMeasureDoc& doc)
    : QDialog(parent), m_doc(doc),
      m_list(new CListCtrlCy({glossan_string("ids_index"), glossan_string("ids_layer0"), glossan_string("ids_name")}))
{
    setWindowTitle(u"Show/Hide Layers"_s);
    m_list->headerItem()->setTextAlignment(kCheckColumn, Qt::AlignCenter);
    m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    m_list->setSelectionMode(QAbstractItemView::NoSelection);
    m_list->setMinimumWidth(fontMetrics().averageCharWidth() * 55);
    // The rows follow the order of the layers, as accept takes the row for the index. The user
    // sees index + 1.
    for (int index = 0; const auto& layer : doc.Layers()) {
        auto* item = new QTreeWidgetItem(m_list, {QString::number(index + 1), {}, layer->GetDisplayName()});
        item->setCheckState(kCheckColumn, layer->IsVisible() ? Qt::Checked : Qt::Unchecked);
        item->setSizeHint(kCheckColumn, {0, fontMetrics().height() + kRowSpacing});
        // The row of the current layer can't be changed. The increment belongs here, after the
        // last use of index for this row.
        item->setDisabled(index++ == doc.CurrentIndex());
    }
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_list);
    layout->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_LAYER_MANAGE");
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, [](QTreeWidgetItem* item, int column) {
        // The check column is left out because clicks on the box toggle it already, and a second
        // toggle would undo that.
        if (column != kCheckColumn && !item->isDisabled())
            item->setCheckState(kCheckColumn,
                                item->checkState(kCheckColumn) == Qt::Checked ? Qt::Unchecked : Qt::Checked);
    });
}

void CLayerManageDlg::accept()
{
    // The layers of the live picture may have been discarded meanwhile.
    for (int index = 0; index < std::min(m_list->topLevelItemCount(), int(m_doc.Layers().size())); ++index) {
        const bool isChecked = m_list->topLevelItem(index)->checkState(kCheckColumn) == Qt::Checked;
        // The call flips the state, so it is made only for rows that differ from the document.
        if (isChecked != m_doc.Layers()[size_t(index)]->IsVisible()) m_doc.ToggleLayerVisible(index);
    }
    QDialog::accept();
}

CLayerChoiceDlg::CLayerChoiceDlg(QWidget* parent, const CMeasureDoc& doc, const QString& title)
    : QDialog(parent), m_layers(new QComboBox)
{
    setWindowTitle(title);
    // The index is stored with the entry, as positions shift when a derived class inserts one in
    // front. The count is taken before the entry is added, so the first layer gets 0.
    for (const auto& layer : doc.Layers())
        m_layers->addItem(layer->GetDisplayName(), m_layers->count());
    m_layers->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    auto* form = new QFormLayout(this);
    form->addRow(u"&Layer:"_s, m_layers);
    form->addRow(MakeOkCancel(this));
}

int CLayerChoiceDlg::Layer() const
{
    return m_layers->currentData().toInt();
}

CLayerCurrentDlg::CLayerCurrentDlg(QWidget* parent, const CMeasureDoc& doc)
    : CLayerChoiceDlg(parent, doc, u"Current Layer"_s)
{
    m_layers->insertItem(0, GetBackgroundLayerName(), -1);
    // With the background at position 0, layer 2 stands at position 3, and an index of -1 selects
    // the background.
    m_layers->setCurrentIndex(doc.CurrentIndex() + 1);
    glossan_dialog(this, "IDD_LAYER_CURRENT");
}

CLayerDeleteDlg::CLayerDeleteDlg(QWidget* parent, const CMeasureDoc& doc)
    : CLayerChoiceDlg(parent, doc, u"Remove Layer"_s)
{
    glossan_dialog(this, "IDD_LAYER_DELETE");
}
