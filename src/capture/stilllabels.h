#pragma once

#include "view/shell.h"

#include <QComboBox>

// What captures say of themselves in the astronomy edition, on the main toolbar.

// What the telescope looks at: the last ones to choose from, or a new name.
class CTargetBox : public QComboBox {
    Q_OBJECT
public:
    explicit CTargetBox(Shell& shell, QWidget* parent = nullptr);

private:
    void Fill(const QStringList& targets);
    void Remember();

    Shell& m_shell;
    QStringList m_targets; // the last one first
};

// Whether images of the sky are taken, or those by which they are corrected.
class CImageTypeBox : public QComboBox {
    Q_OBJECT
public:
    explicit CImageTypeBox(Shell& shell, QWidget* parent = nullptr);
};
