#pragma once

#include "view/commands.h"

#include <QDialog>

class QPushButton;
class QTabWidget;

// The preferences: a tab for each page that the folders registered. What has many pages has a sheet of its own.
class CPreferencesSheet : public QDialog {
    Q_OBJECT
public:
    // sheet: as in PreferenceRow. first: the title of the page that is shown first; null: the first one.
    CPreferencesSheet(Shell& shell, const CommandTable& table, QWidget* parent, const char* sheet = "ids_preferences",
                      const char* first = nullptr);

    void accept() override; // only when every value is in order

protected:
    QTabWidget& Tabs() const { return *m_tabs; }

private:
    bool Apply();

    Shell& m_shell;
    QTabWidget* m_tabs;
    QPushButton* m_apply;
    std::vector<CPreferencePage*> m_modified;
};
