/*
 * Builds the list dialog that the definition editors share, and stores the edited definitions on
 * OK. After Add or Delete the list is filled again from Rows, which the derived class answers from
 * its data. CDefinitionsDlg collects the edits in a copy taken when it opens and hands them back
 * in one step.
 */
#include "measure/panes/definitionlistdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QBoxLayout>
#include <QDialogButtonBox>

using namespace Qt::StringLiterals;

CListEditDlg::CListEditDlg(QWidget* parent, const QString& title, const std::vector<const char*>& columns)
    : QDialog(parent), m_layout(new QVBoxLayout(this))
{
    setWindowTitle(title);
    QStringList titles;
    for (const char* key : columns)
        titles << glossan_string(key);
    m_list = new CListCtrlCy(titles);
    m_list->setHeaderHidden(columns.empty());
    m_list->setMinimumWidth(fontMetrics().averageCharWidth() * (columns.empty() ? 40 : 75));

    auto* buttons = new QVBoxLayout;
    AddButton(*buttons, "add", u"&Add..."_s, [this] {
        OnAdd();
        FillList();
    });
    m_delete = AddButton(*buttons, "delete", u"&Delete"_s, [this] {
        // Relies on the button being enabled only with a current row: -1 would become a huge
        // index.
        OnDelete(size_t(m_list->CurrentRow()));
        FillList();
    });
    buttons->addStretch();
    auto* body = new QHBoxLayout;
    body->addWidget(m_list);
    body->addLayout(buttons);
    QDialogButtonBox* okCancel = MakeOkCancel(this);
    m_ok = okCancel->button(QDialogButtonBox::Ok);
    m_layout->addLayout(body);
    m_layout->addWidget(okCancel);

    m_delete->setEnabled(false);
    connect(m_list, &QTreeWidget::itemSelectionChanged, this,
            [this] { m_delete->setEnabled(m_list->CurrentRow() >= 0); });
}

void CListEditDlg::FillList()
{
    const std::vector<QStringList> rows = Rows();
    // Comparing the counts is enough as long as an action adds or deletes rows but never changes
    // one in place.
    if (int(rows.size()) == m_list->topLevelItemCount()) return; // the user cancelled: the selection stays
    m_list->clear();
    for (const QStringList& row : rows)
        m_list->addTopLevelItem(new QTreeWidgetItem(row));
    // Clearing a tree resets its selection without the signal that the constructor connects, so
    // the button is switched off here.
    m_delete->setEnabled(false);
}

CDefinitionsDlg::CDefinitionsDlg(QWidget* parent, CustomDefinitions& definitions, const QString& title,
                                 const std::vector<const char*>& columns)
    : CListEditDlg(parent, title, columns), m_definitions(definitions), m_copy(definitions.Get())
{
}

void CDefinitionsDlg::accept()
{
    // A new column stays hidden in the list until its options page is applied.
    m_copy.layout = m_definitions.Get().layout;
    FitLayout(m_copy.layout, m_copy.columns, false);
    // Closes only when Guarded returns true; otherwise the dialog stays open with the edits.
    if (Guarded([this] { m_definitions.Set(m_copy); })) QDialog::accept();
}
