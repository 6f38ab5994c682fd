#include "view/preferencessheet.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

CPreferencesSheet::CPreferencesSheet(Shell& shell, const CommandTable& table, QWidget* parent, const char* sheet,
                                     const char* first)
    : QDialog(parent), m_shell(shell), m_tabs(new QTabWidget)
{
    setWindowTitle(glossan_string(sheet));
    if (std::string_view(sheet) == "ids_preferences") m_tabs->setUsesScrollButtons(false); // grows to show every tab

    std::vector<PreferenceRow> rows = table.Preferences();
    std::erase_if(rows, [=](const PreferenceRow& row) { return std::string_view(row.sheet) != sheet; });
    std::stable_sort(rows.begin(), rows.end(),
                     [](const PreferenceRow& a, const PreferenceRow& b) { return a.order < b.order; });
    for (const PreferenceRow& row : rows) {
        CPreferencePage* page = row.create(shell);
        m_tabs->addTab(page, glossan_string(row.title));
        if (first && std::string_view(row.title) == first) m_tabs->setCurrentWidget(page);
        connect(page, &CPreferencePage::Modified, this, [this, page] {
            if (std::find(m_modified.begin(), m_modified.end(), page) == m_modified.end()) m_modified.push_back(page);
            m_apply->setEnabled(true);
        });
    }

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply);
    m_apply = buttons->button(QDialogButtonBox::Apply);
    m_apply->setEnabled(false);
    connect(m_apply, &QPushButton::clicked, this, &CPreferencesSheet::Apply);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_tabs);
    layout->addWidget(buttons);
    glossan_dialog(this, "IDD_PREFERENCES");
}

void CPreferencesSheet::accept()
{
    if (Apply()) QDialog::accept();
}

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
                m_tabs->setCurrentWidget(page);
                if (field) field->setFocus();
                throw;
            }
        });
        if (!applied) return false;
        m_modified.erase(m_modified.begin());
        Guarded([this] { emit m_shell.Events().PreferencesChanged(); });
    }
    m_apply->setEnabled(false);
    return true;
}
