#include "database/dbinserdlg.h"

#include "base/services.h"
#include "database/celleditor.h"
#include "database/core/celltext.h"
#include "database/storedimages.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QScopeGuard>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr auto kLastValues = "DbDef"_L1; // the section of the settings, by the ids of the columns
constexpr int kNamePercent = 30;
constexpr int kMaxRowsAtFirst = 14;

void SetPropertyGridLeftColumnPercent(QTreeWidget& grid, int percent)
{
    grid.setColumnWidth(0, grid.contentsRect().width() * percent / 100);
}
} // namespace

CDbInserDlg::CDbInserDlg(QWidget* parent, Services& services, const ColumnList& columns, int images)
    : QDialog(parent), m_services(services), m_grid(new QTreeWidget)
{
    setWindowTitle(u"Insert into database"_s);
    m_grid->setColumnCount(2);
    m_grid->setHeaderHidden(true);
    m_grid->setRootIsDecorated(false);
    m_grid->setAlternatingRowColors(true);
    m_grid->setSelectionMode(QAbstractItemView::NoSelection);
    m_grid->setFocusPolicy(Qt::NoFocus); // Tab goes from field to field
    m_grid->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* rows = new QVBoxLayout(this);
    if (images > 1) rows->addWidget(new QLabel(glossan_string("ids_dbonerecord", {QString::number(images)})));
    rows->addWidget(m_grid);
    for (size_t column = kFixedColumns; column < columns.size(); ++column)
        AddField(columns[column]);
    rows->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_DBINSERT");

    if (!m_fields.empty()) m_fields.front().editor->setFocus();
    const int shownRows = std::clamp(int(m_fields.size()), 3, kMaxRowsAtFirst);
    const int otherHeight = sizeHint().height() - m_grid->sizeHint().height() + 2 * m_grid->frameWidth();
    int rowHeight = 0; // a date may need more than a text
    for (int row = 0; row < m_grid->topLevelItemCount(); ++row)
        rowHeight = std::max(rowHeight, m_grid->sizeHintForRow(row));
    resize(fontMetrics().averageCharWidth() * 80, otherHeight + shownRows * rowHeight);
}

void CDbInserDlg::AddField(const ColumnConfig& column)
{
    QWidget* editor = column.kind == KindFile ? new CPathEdit(CPathEdit::Kind::OpenFile)
                                              : MakeCellEditor(column, InitialValue(column),
                                                               DbFormats::Of(m_services.profile).DatePattern());
    editor->setObjectName(column.id);
    editor->setAccessibleName(column.caption);
    auto* row = new QTreeWidgetItem(m_grid, {column.caption});
    row->setSizeHint(0, {0, fontMetrics().height() * 7 / 4});
    m_grid->setItemWidget(row, 1, editor);
    m_fields.push_back({column, editor});
}

void CDbInserDlg::KeepFieldsOf(const ColumnList& columns)
{
    for (int row = int(m_fields.size()) - 1; row >= 0; --row) {
        if (FindColumnById(columns, m_fields[row].column.id) >= 0) continue;
        delete m_grid->takeTopLevelItem(row);
        m_fields.erase(m_fields.begin() + row);
    }
}

QVariant CDbInserDlg::InitialValue(const ColumnConfig& column) const
{
    if (IsDateKind(column.kind)) return {};
    const QString text = column.defaultText == kLastInput ? m_services.profile.GetProfileString(kLastValues, column.id)
                                                          : column.defaultText;
    if (column.kind == KindBool) return text != "0"_L1;
    const QStringList items = SplitValueList(column.valueList);
    if (items.isEmpty()) return GetDbEditText(column.kind, text);
    return column.valueListOnly && !items.contains(text) ? items.first() : text;
}

void CDbInserDlg::resizeEvent(QResizeEvent* event)
{
    QDialog::resizeEvent(event);
    SetPropertyGridLeftColumnPercent(*m_grid, kNamePercent);
}

DbCellValue CDbInserDlg::ReadField(const Field& field)
{
    const ColumnKind kind = field.column.kind;
    if (kind != KindFile) return {.value = ParseEditorValue(kind, GetEditorValue(*field.editor, kind))};
    const QString path = static_cast<CPathEdit*>(field.editor)->Path();
    return path.isEmpty() ? DbCellValue() : DbCellValue{.file = ReadFileToStore(m_services, this, path)};
}

void CDbInserDlg::RememberValues()
{
    for (const auto& [column, editor] : m_fields) {
        if (column.defaultText != kLastInput || column.kind == KindFile || IsDateKind(column.kind)) continue;
        const QVariant value = GetEditorValue(*editor, column.kind);
        m_services.profile.WriteProfileString(kLastValues, column.id,
                                              column.kind == KindBool ? QString::number(value.toInt())
                                                                      : WithPoint(column.kind, value.toString()));
    }
}

void CDbInserDlg::accept()
{
    m_values.clear();
    const bool isValid = Guarded([this] {
        for (const Field& field : m_fields) {
            // Before the message comes up: while the dialog isn't active, getting the focus selects no text.
            auto pointAtIt = qScopeGuard([&] {
                m_grid->scrollToItem(m_grid->topLevelItem(int(m_values.size())));
                field.editor->setFocus(Qt::TabFocusReason);
            });
            m_values.push_back(ReadField(field));
            pointAtIt.dismiss();
        }
    });
    if (!isValid) return;
    RememberValues();
    QDialog::accept();
}
