#pragma once

#include "view/commands.h"

class QListWidget;

// Which kinds of file the program opens and shows.
class CFilefmtPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CFilefmtPage(Shell& shell);
    void Apply() override;

private:
    void CheckAll(bool on);

    Shell& m_shell;
    QListWidget* m_extensions;
};
