#pragma once

#include "platform/trelm/streamcamera.h"

#include <QUrl>

// The video that a camera of the network sends. patience: how long its server may say nothing.
FrameSource NetworkStream(const QUrl& address, std::chrono::milliseconds patience = std::chrono::seconds(10));
