/*
 * Keeps the marker's geometry, its text and the capture switch in the user's settings, all in one
 * section and the records as integers. The names and ranges of the fields stand in one list for
 * each record, and both reading and writing walk that list with their own callback. A field added
 * to a list is therefore loaded and stored alike, while one missing there is silently not kept.
 */
#include "capture/live/markers.h"

#include "base/profile.h"

namespace {

constexpr BoolSetting kCaptureAfter{"Marker", "CaptureAfter", true};

// Each record's fields with the names and ranges of their settings. Defaults are those of the records.
void ForEachField(MarkerGeometry& marker, auto field)
{
    // The upper limits of enum fields follow the last enumerator, here CrossAndCircle = 5. A new
    // kind needs a higher limit as well.
    field("Kind", marker.kind, 0, 5);
    // An opaque QRgb has its top bit set and is negative as an int: red, 0xFFFF0000, is -65536.
    // Hence the full range.
    field("Color", marker.color, INT32_MIN, INT32_MAX);
    field("Graduated", marker.graduated, 0, 1);
    field("Size1", marker.size1, 1, 100);
    field("Size2", marker.size2, 1, 100);
    field("Size3", marker.size3, 1, 100);
    field("Size4", marker.size4, 1, 100);
    field("XOffset", marker.xOffset, -50, 50);
    field("YOffset", marker.yOffset, -50, 50);
    field("Rotation", marker.rotation, 0, 360'000);
}

void ForEachField(MarkerText& text, auto field)
{
    field("TextPosition", text.position, 1, 4);
    field("FontSize", text.fontSize, 0, 6);
    field("FontWeight", text.fontWeight, 0, 2);
    field("Background", text.background, 0, 2);
    field("ScaleFontSize", text.scaleFontSize, 0, 6);
    field("ShowScale", text.showScale, 0, 1);
    field("ShowMagnification", text.showMagnification, 0, 1);
    field("ScaleColor", text.scaleColor, INT32_MIN, INT32_MAX);
    field("DateFormat", text.dateFormat, 0, 5);
    field("DateColor", text.dateColor, INT32_MIN, INT32_MAX);
    field("ShowClarity", text.showClarity, 0, 1);
    field("ClarityColor", text.clarityColor, INT32_MIN, INT32_MAX);
}

template <class Record> Record Read(const Profile& profile)
{
    Record record;
    ForEachField(record, [&]<class Value>(const char* name, Value& value, int min, int max) {
        // The fresh record still holds its default when the value is passed as the setting's
        // default, and is overwritten only afterwards. The cast turns the integer back into the
        // field's enum, bool or colour.
        value = Value(profile.Get(IntSetting{kCaptureAfter.section, name, int(value), min, max}));
    });
    return record;
}

// The record is taken by value because ForEachField wants one that it may change, while the
// callers hold const references.
void Write(Profile& profile, auto record)
{
    ForEachField(record, [&](const char* name, auto value, int min, int max) {
        profile.Set(IntSetting{kCaptureAfter.section, name, 0, min, max}, int(value));
    });
}

} // namespace

MarkerGeometry marker_get_geo(const Profile& profile)
{
    return Read<MarkerGeometry>(profile);
}

void marker_set_geo(Profile& profile, const MarkerGeometry& marker)
{
    Write(profile, marker);
}

MarkerText marker_get_txt(const Profile& profile)
{
    return Read<MarkerText>(profile);
}

void marker_set_txt(Profile& profile, const MarkerText& text)
{
    Write(profile, text);
}

bool marker_get_captureafter(const Profile& profile)
{
    return profile.Get(kCaptureAfter);
}

void marker_set_captureafter(Profile& profile, bool on)
{
    profile.Set(kCaptureAfter, on);
}
