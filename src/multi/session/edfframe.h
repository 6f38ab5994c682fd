#pragma once

#include "multi/session/sessionframe.h"

#include <QElapsedTimer>

// Live depth of field: the fused picture, with the camera's in a corner to which the user can drag it.
class CEdfFrame : public SessionFrame {
    Q_OBJECT
public:
    CEdfFrame(Shell& shell, LiveCamera& camera, int number);

    void Freeze(bool on) override;
    bool IsStuck() const { return m_isLost || m_hasOtherColors; } // the picture doesn't grow, and the prompt says why
    const char* PromptKey() const;

private:
    void OnSourceChanged(SourceChange change);
    void OnColorsChanged();

    QElapsedTimer m_lastFit;       // since a frame has fitted
    bool m_isLost = false;         // for a while, no frame has fitted the picture
    bool m_hasOtherColors = false; // it is frozen, since they were changed
};
