#pragma once

#include "view/commands.h"

#include <QDialog>

class QDialogButtonBox;
class QListWidget;
class QPushButton;
class QTabWidget;

// The preferences: the pages that the folders registered, with a list of them at the left. What has many pages has a
// sheet of its own.
class CPreferencesSheet : public QDialog {
    Q_OBJECT
public:
    // sheet: as in PreferenceRow. first: the title of the page that is shown first; null: the first one.
    CPreferencesSheet(Shell& shell, const CommandTable& table, QWidget* parent, const char* sheet = "ids_preferences",
                      const char* first = nullptr);

    void accept() override; // only when every value is in order

protected:
    QTabWidget& Pages() const { return *m_pages; }
    CPreferencePage& CurrentPage() const;

private:
    void AddPages(const CommandTable& table, const char* sheet, const char* first);
    QListWidget* MakePageList();
    QDialogButtonBox* MakeButtons();
    void OnModified(CPreferencePage* page);
    bool Apply();

    Shell& m_shell;
    QTabWidget* m_pages; // without its tabs: many would be wider than a small screen
    QPushButton* m_apply;
    std::vector<CPreferencePage*> m_modified;
};
