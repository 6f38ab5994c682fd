#pragma once

#include "view/commands.h"

#include <QDialog>

class QPushButton;
class QTabWidget;

// The preferences: a tab for each page that the folders registered.
class CPreferencesSheet : public QDialog {
    Q_OBJECT
public:
    CPreferencesSheet(Shell& shell, const CommandTable& table, QWidget* parent);

    void accept() override; // only when every value is in order

private:
    bool Apply();

    QTabWidget* m_tabs;
    QPushButton* m_apply;
    std::vector<CPreferencePage*> m_modified;
};
