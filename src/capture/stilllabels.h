#pragma once

#include "view/shell.h"

#include <QComboBox>

class LiveCamera;

// The capture metadata that the astronomy edition takes from the main toolbar.

// The target: a recent one, or a new name.
class CTargetBox : public QComboBox {
    Q_OBJECT
public:
    CTargetBox(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);

private:
    void Fill(const QStringList& targets);
    void Remember();

    Shell& m_shell;
    QStringList m_targets; // the last one first
};

// The frame type: light, or one of the calibration frames.
class CImageTypeBox : public QComboBox {
    Q_OBJECT
public:
    CImageTypeBox(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);
};
