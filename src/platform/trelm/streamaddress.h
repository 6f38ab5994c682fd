#pragma once

#include <QUrl>

// Where cameras of the network send their video: "rtsp://..." and "rtsps://...", or "http://..." and "https://..." of
// those that send single pictures one after the other.

// Name and password may stand in the address. Of a text that is none: empty.
QUrl StreamAddress(const QString& text);

// The address as it may be shown and kept: without name and password, also where they stand among its values.
QString PublicAddress(QUrl address);
