#pragma once

#include "multi/session/sessionframe.h"

#include <QElapsedTimer>

// Live depth of field: the fused picture, with the camera's in a corner to which the user can drag it.
class CEdfFrame : public SessionFrame {
    Q_OBJECT
public:
    CEdfFrame(Shell& shell, LiveCamera& camera, int number);

    bool IsLost() const { return m_isLost; } // for a while, no frame has fitted the picture

private:
    void OnSourceChanged(SourceChange change);

    QElapsedTimer m_lastFit; // since a frame has fitted
    bool m_isLost = false;
};
