#pragma once

#include <QUrl>

// Where cameras of the network send their video: "rtsp://..." and "rtsps://...", or "http://..." and "https://..." of
// those that send single pictures one after the other.

// The URL may contain user name and password. Empty for an invalid text.
QUrl StreamAddress(const QString& text);

// The address as it may be shown and kept: without name and password, also where they are query parameters.
QString PublicAddress(QUrl address);
