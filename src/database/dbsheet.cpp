#include "database/dbsheet.h"

#include "database/dbcolumndlg.h"
#include "database/odbcsource.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QBoxLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CDbStep1Page::CDbStep1Page(const DbProfile& profile)
    : m_source(new COdbcSourceImpl(profile, COdbcSourceImpl::Purpose::Create))
{
    setTitle(glossan_string("ids_dbstep1"));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(m_source);
    rows->addStretch();
    glossan_dialog(this, "IDD_DBSTEP1");
    connect(m_source, &COdbcSourceImpl::Changed, this, &QWizardPage::completeChanged);
}

bool CDbStep1Page::isComplete() const
{
    return m_source->Validate();
}

bool CDbStep1Page::validatePage()
{
    m_settings = m_source->ReadControls();
    return true;
}

CDbStep2Page::CDbStep2Page()
    : m_list(new CListCtrlCy({u"ID"_s, glossan_string("ids_name"), glossan_string("ids_type")}))
{
    setTitle(glossan_string("ids_dbstep2"));
    auto* rows = new QVBoxLayout(this);
    auto* sides = new QHBoxLayout;
    rows->addWidget(new QLabel(glossan_string("ids_dbowncolumn")));
    rows->addLayout(sides);
    m_list->setMinimumWidth(fontMetrics().averageCharWidth() * 72);
    sides->addWidget(m_list);
    auto* buttons = new QVBoxLayout;
    sides->addLayout(buttons);
    AddButton(*buttons, "add", u"&Add..."_s, [this] { OnAddColumn(); });
    m_delete = AddButton(*buttons, "delete", u"&Delete"_s, [this] { OnDeleteColumn(); });
    m_edit = AddButton(*buttons, "edit", u"&Edit..."_s, [this] { OnEditColumn(); });
    m_up = AddButton(*buttons, "up", u"&Up"_s, [this] { MoveColumn(-1); });
    m_down = AddButton(*buttons, "down", u"Do&wn"_s, [this] { MoveColumn(1); });
    buttons->addStretch();
    glossan_dialog(this, "IDD_DBSTEP2");

    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CDbStep2Page::UpdateButtons);
    connect(m_list, &QTreeWidget::itemDoubleClicked, m_edit, &QPushButton::click, Qt::QueuedConnection);
    AddFixedColumns(m_columns);
    ShowColumns(-1);
}

void CDbStep2Page::ShowColumns(int selected)
{
    m_list->clear();
    for (const ColumnConfig& column : m_columns)
        m_list->addTopLevelItem(new QTreeWidgetItem({column.id, column.caption, GetColumnKindText(column.kind)}));
    m_list->SelectRow(selected);
    UpdateButtons();
    emit completeChanged();
}

void CDbStep2Page::UpdateButtons()
{
    const int row = m_list->CurrentRow();
    m_edit->setEnabled(row >= 0);
    m_delete->setEnabled(row >= kFixedColumns);
    m_up->setEnabled(row > kFixedColumns);
    m_down->setEnabled(row >= kFixedColumns && row + 1 < int(m_columns.size()));
}

void CDbStep2Page::OnAddColumn()
{
    CDbColumnDlg dialog(this, m_columns, CDbColumnDlg::kNewColumn, CDbColumnDlg::Table::Planned);
    if (dialog.exec() != QDialog::Accepted) return;
    m_columns.push_back(dialog.Column());
    ShowColumns(int(m_columns.size()) - 1);
}

void CDbStep2Page::OnEditColumn()
{
    const int row = m_list->CurrentRow();
    CDbColumnDlg dialog(this, m_columns, row, CDbColumnDlg::Table::Planned);
    if (dialog.exec() != QDialog::Accepted) return;
    m_columns[row] = dialog.Column();
    ShowColumns(row);
}

void CDbStep2Page::OnDeleteColumn()
{
    m_columns.erase(m_columns.begin() + m_list->CurrentRow());
    ShowColumns(-1);
}

void CDbStep2Page::MoveColumn(int step)
{
    const int row = m_list->CurrentRow();
    std::swap(m_columns[row], m_columns[row + step]);
    ShowColumns(row + step);
}

CDbSheet::CDbSheet(QWidget* parent, const DbProfile& profile)
    : QWizard(parent), m_step1(new CDbStep1Page(profile)), m_step2(new CDbStep2Page)
{
    setWindowTitle(glossan_string("ids_db"));
    setOption(NoBackButtonOnStartPage);
    addPage(m_step1);
    addPage(m_step2);
}
