#pragma once

#include "view/commands.h"

class CColorButton;
class QComboBox;

// How the grid over the images looks.
class CGridPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CGridPage(Shell& shell);
    void Apply() override;

private:
    QPen Pen() const;

    Shell& m_shell;
    CColorButton* m_color;
    QComboBox* m_style;
    QComboBox* m_width;
};
