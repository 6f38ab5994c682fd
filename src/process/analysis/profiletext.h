#pragma once

#include "widgets/graphbase.h"

#include <QDateTime>

// A line profile as files for other programs. Lines of text end with CR LF.

struct ProfileColumns {
    bool red = true, green = true, blue = true, brightness = true;
};

// A line or a row for each sample. A grey profile has one column, whatever is chosen.
QByteArray ProfileAsText(const GraphData& profile, ProfileColumns columns);
QByteArray ProfileAsSheet(const GraphData& profile);

// One of a recording: the time, and on the next line the grey values.
QByteArray ProfileAsRecord(const GraphData& profile, const QDateTime& time);
