/*
 * Shows metadata in a list and edits it in a store that belongs to the page. Row numbers tie the
 * two together: the first rows stand for the fields in m_shown, the next ones for m_store.keywords
 * in order, and in the astronomy edition one more row adds a keyword. The list is therefore
 * rebuilt whenever a keyword is added or removed. Each edit emits Modified, which hands the store
 * to KeepMetadataDraft, while Apply writes it to the profile.
 */
#include "capture/pages/metadatapage.h"

#include "capture/pages/pagedialog.h"
#include "files/formats/metadatadraft.h"
#include "platform/glossan/glossan.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QHeaderView>
#include <QLabel>
#include <QShortcut>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
QString InBrackets(const char* key)
{
    return u'[' + glossan_string(key) + u']';
}
} // namespace

CMetadataPage::CMetadataPage(Services& services)
    : m_profile(services.profile), m_store(services), m_list(new CListCtrlCy({}))
{
    QStringList titles;
    // The titles must stay in the order of the Column enumerators, which address the cells.
    for (const char* key : {"ids_fits", "ids_exif", "ids_en", "ids_value", "ids_desc"})
        titles << glossan_string(key);
    m_list->setObjectName(u"metadata"_s);
    m_list->header()->setSectionResizeMode(QHeaderView::Interactive);
    m_list->header()->setStretchLastSection(false); // it would be cut where the others leave too little
    m_list->setHeaderLabels(titles);
    FillFieldList();
    for (const int column : {kFits, kExif, kEnabled, kDescription})
        m_list->resizeColumnToContents(column);
    m_list->setColumnHidden(kFits, !m_store.astronomy); // after its width, which would take room again
    m_list->setColumnWidth(kValue, fontMetrics().averageCharWidth() * 22);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_list);
    layout->addWidget(MakeTip(glossan_string(m_store.astronomy ? "ids_metadescascom" : "ids_metadescmicro")));
    glossan_dialog(this, "IDD_METADATA");

    connect(this, &CMetadataPage::Modified, this, [this] { KeepMetadataDraft(m_store, m_profile); });
    connect(m_list, &QTreeWidget::itemChanged, this, &CMetadataPage::OnListClick);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &CMetadataPage::OnListDblClk);
    auto* remove = new QShortcut(QKeySequence::Delete, m_list);
    // Delete acts only while the list itself has the focus, not an editor or another widget.
    remove->setContext(Qt::WidgetShortcut);
    connect(remove, &QShortcut::activated, this, &CMetadataPage::OnListKeyDown);
}

void CMetadataPage::Apply()
{
    m_store.SaveFields(m_profile);
    m_store.SaveFitsKeywords(m_profile);
}

// Whoever sees the changes of an earlier visit and presses OK means to keep them.
void CMetadataPage::showEvent(QShowEvent*)
{
    if (HasMetadataDraft(m_profile)) emit Modified();
}

void CMetadataPage::FillFieldList()
{
    m_list->clear();
    m_shown.clear();
    for (TMetadataField& field : m_store.fields) {
        // Skipped fields make row numbers differ from positions in the store. If the second of
        // three fields is left out, row 1 is the third field, hence the pointers in m_shown.
        if (!m_store.astronomy && !field.Is(TMetadataField::InMicroscope)) continue;
        m_shown.push_back(&field);
        DrawFieldRow({QLatin1String(field.fitsKeyword), QLatin1String(field.exifName), QString(),
                      field.Is(TMetadataField::Automatic) ? InBrackets("ids_auto") : field.value,
                      *field.textKey ? glossan_string(field.textKey) : QString()},
                     field.enabled);
    }
    if (!m_store.astronomy) return;
    for (const TFitsKeyword& keyword : m_store.keywords)
        DrawFieldRow({keyword.keyword.toUpper(), QString(), QString(), keyword.value}, keyword.enabled);
    // Without a state the row gets no check box.
    DrawFieldRow({InBrackets("ids_add"), QString(), QString(), QString(), glossan_string("ids_fitsadd")}, std::nullopt);
}

void CMetadataPage::DrawFieldRow(const QStringList& cells, std::optional<bool> enabled)
{
    // The item is completed before it joins the list. Set afterwards, its check state would fire
    // itemChanged and run OnListClick while the list is being filled.
    auto* item = new QTreeWidgetItem(cells);
    if (enabled) item->setCheckState(kEnabled, *enabled ? Qt::Checked : Qt::Unchecked);
    item->setToolTip(kDescription, item->text(kDescription));
    m_list->addTopLevelItem(item);
}

TMetadataField* CMetadataPage::FieldAt(int row)
{
    return row >= 0 && row < std::ssize(m_shown) ? m_shown[size_t(row)] : nullptr;
}

TFitsKeyword* CMetadataPage::KeywordAt(int row)
{
    // With 20 fields shown, row 21 is keyword 1. Field rows give a negative index and the adding
    // row one past the end, so both return null.
    const auto index = row - std::ssize(m_shown);
    return index >= 0 && index < std::ssize(m_store.keywords) ? &m_store.keywords[size_t(index)] : nullptr;
}

// Runs for any changed cell, also when EditValue sets the text. It then just stores the same check
// state again.
void CMetadataPage::OnListClick(QTreeWidgetItem* item)
{
    const int row = m_list->indexOfTopLevelItem(item);
    const bool enabled = item->checkState(kEnabled) == Qt::Checked;
    if (TMetadataField* field = FieldAt(row)) field->enabled = enabled;
    if (TFitsKeyword* keyword = KeywordAt(row)) keyword->enabled = enabled;
    emit Modified();
}

void CMetadataPage::OnListDblClk(QTreeWidgetItem* item, int column)
{
    const int row = m_list->indexOfTopLevelItem(item);
    TMetadataField* field = FieldAt(row);
    TFitsKeyword* keyword = KeywordAt(row);
    // A row that is neither field nor keyword can only be the last one, which adds.
    if (!field && !keyword) return AddKeyword();
    if (column == kEnabled) return;
    if (keyword) return EditValue(*item, keyword->value, KindOf(*keyword));
    if (!field->Is(TMetadataField::Automatic)) EditValue(*item, field->value, KindOf(*field));
}

void CMetadataPage::EditValue(QTreeWidgetItem& item, QString& value, ValueKind kind)
{
    CEditDlg dialog(this, item.text(item.text(kDescription).isEmpty() ? kFits : kDescription), value, kind);
    if (dialog.exec() != QDialog::Accepted) return;
    // The store has to change before the cell does: setText can fire itemChanged, and OnListClick
    // then already passes the store on as a draft.
    value = dialog.Text();
    item.setText(kValue, value);
    emit Modified();
}

void CMetadataPage::AddKeyword()
{
    if (CFitsAddDlg(this, m_store).exec() != QDialog::Accepted) return;
    // The dialog replaces the whole store on OK, so the pointers in m_shown must be taken anew
    // before a row is looked up again.
    FillFieldList();
    m_list->scrollToBottom();
    emit Modified();
}

void CMetadataPage::OnListKeyDown()
{
    // Without a selection the item is null and the row -1, which KeywordAt turns down. Built-in
    // fields and the adding row can't be deleted either.
    const int row = m_list->indexOfTopLevelItem(m_list->selectedItems().value(0));
    if (!KeywordAt(row) || !AskYesNo(this, glossan_string("ids_deleteitem"))) return;
    // Later keywords move up by one here, and the rebuilt list follows them.
    m_store.keywords.erase(m_store.keywords.begin() + (row - std::ssize(m_shown)));
    FillFieldList();
    m_list->scrollToItem(m_list->topLevelItem(row - 1));
    emit Modified();
}
