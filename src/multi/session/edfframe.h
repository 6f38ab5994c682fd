#pragma once

#include "multi/session/sessionframe.h"

// Live depth of field: the fused picture, with the camera's in a corner to which the user can drag it.
class CEdfFrame : public SessionFrame {
    Q_OBJECT
public:
    CEdfFrame(Shell& shell, LiveCamera& camera, int number);
};
