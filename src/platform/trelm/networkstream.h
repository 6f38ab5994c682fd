#pragma once

#include "platform/trelm/streamcamera.h"

#include <QUrl>

// The video that a camera of the network sends. timeout: for each answer of its server.
FrameSource NetworkStream(const QUrl& address, std::chrono::milliseconds timeout = std::chrono::seconds(10));
