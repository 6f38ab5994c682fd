/*
 * Builds a dialog from the registered preference pages of one sheet and applies those that were
 * changed. The list at the left and a tab widget with hidden tabs keep each other on the same
 * page. A page that signals an edit is queued in m_modified; OK and Apply work through that queue,
 * and a page that fails stays in it, comes to the front and keeps the dialog open.
 */
#include "view/preferencessheet.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/numedit.h"
#include "widgets/pagearea.h"

#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QVBoxLayout>

CPreferencesSheet::CPreferencesSheet(Shell& shell, const CommandTable& table, QWidget* parent, const char* sheet,
                                     const char* first)
    : QDialog(parent), m_shell(shell), m_pages(new QTabWidget)
{
    setWindowTitle(glossan_string(sheet));
    m_pages->tabBar()->hide();
    m_pages->setFocusPolicy(Qt::NoFocus); // the Tab key would end at the hidden tabs
    AddPages(table, sheet, first);
    // Comes after AddPages, since the list copies the titles and the current page from the tabs.
    QListWidget* list = MakePageList();
    auto* row = new QHBoxLayout;
    row->addWidget(list);
    row->addWidget(m_pages, 1);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(row);
    layout->addWidget(MakeButtons());
    glossan_dialog(this, "IDD_PREFERENCES");
    list->setFocus();
}

void CPreferencesSheet::AddPages(const CommandTable& table, const char* sheet, const char* first)
{
    std::vector<PreferenceRow> rows = table.Preferences();
    // Compares the characters; two pointers to equal text could differ.
    std::erase_if(rows, [=](const PreferenceRow& row) { return std::string_view(row.sheet) != sheet; });
    // Stable, so that pages with the same order stay as the table gives them.
    std::ranges::stable_sort(rows, {}, &PreferenceRow::order);
    for (const PreferenceRow& row : rows) {
        CPreferencePage* page = row.create(m_shell);
        const int index = m_pages->addTab(new CPageArea(page), glossan_string(row.title));
        if (first && std::string_view(row.title) == first) m_pages->setCurrentIndex(index);
        // Connected after the page is made, so what it signals while being created doesn't count
        // as a change.
        connect(page, &CPreferencePage::Modified, this, [this, page] { OnModified(page); });
    }
}

QListWidget* CPreferencesSheet::MakePageList()
{
    auto* list = new QListWidget;
    list->setObjectName("pages");
    for (int i = 0; i < m_pages->count(); ++i)
        list->addItem(m_pages->tabText(i));
    list->setSpacing(2);
    list->setFixedWidth(list->sizeHintForColumn(0) + fontMetrics().height() * 2);
    list->setCurrentRow(m_pages->currentIndex());
    connect(list, &QListWidget::currentRowChanged, m_pages, &QTabWidget::setCurrentIndex);
    // The two connections don't go round in circles, because neither widget signals when it is set
    // to the index it already has.
    connect(m_pages, &QTabWidget::currentChanged, list, qOverload<int>(&QListWidget::setCurrentRow));
    return list;
}

QDialogButtonBox* CPreferencesSheet::MakeButtons()
{
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply);
    m_apply = buttons->button(QDialogButtonBox::Apply);
    m_apply->setEnabled(false);
    connect(m_apply, &QPushButton::clicked, this, &CPreferencesSheet::Apply);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    return buttons;
}

CPreferencePage& CPreferencesSheet::CurrentPage() const
{
    // Needs at least one page, as an empty tab widget has no current widget.
    return *static_cast<CPreferencePage*>(static_cast<CPageArea*>(m_pages->currentWidget())->widget());
}

void CPreferencesSheet::OnModified(CPreferencePage* page)
{
    if (!std::ranges::count(m_modified, page)) m_modified.push_back(page);
    m_apply->setEnabled(true);
}

void CPreferencesSheet::accept()
{
    if (Apply()) QDialog::accept();
}

// A page leaves the queue only once it is applied: if the second of three fails, the first stays
// applied, and the other two wait for the next try.
bool CPreferencesSheet::Apply()
{
    while (!m_modified.empty()) {
        CPreferencePage* page = m_modified.front();
        const bool applied = Guarded([&] {
            try {
                CommitNumbers(page);
                page->Apply();
            } catch (const Failure&) {
                // The page has put the focus on the field; it must be seen before the message comes.
                QWidget* field = page->focusWidget();
                // Two parents up, since a scroll area holds its widget inside its viewport.
                auto& area = static_cast<CPageArea&>(*page->parentWidget()->parentWidget());
                m_pages->setCurrentWidget(&area);
                if (field) field->setFocus();
                if (field) area.ensureWidgetVisible(field);
                throw;
            }
        });
        if (!applied) return false;
        // Erased only now, so that a page which signals Modified while it is applied is still
        // found in the queue and not added again.
        m_modified.erase(m_modified.begin());
        // The result is ignored: a failure in what listens doesn't keep the remaining pages from
        // being applied.
        Guarded([this] { emit m_shell.Events().PreferencesChanged(); });
    }
    m_apply->setEnabled(false);
    return true;
}
