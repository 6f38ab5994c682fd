#pragma once

#include <QColor>

class Profile;

enum class MarkerKind { None, Cross, Rectangle, Circle, CrossAndRectangle, CrossAndCircle };

// The figure that is drawn into the video. Widths, heights and offsets are percentages of the picture's width and
// height, a radius is one of half its shorter side: so the figure is the same at every resolution.
struct MarkerGeometry {
    static constexpr QRgb kAutomaticColor = qRgb(255, 0, 0);

    MarkerKind kind = MarkerKind::None;
    QRgb color = kAutomaticColor;
    bool graduated = false;
    // Those of the first figure, then those of the second: a width and a height, or a radius.
    int size1 = 50, size2 = 50, size3 = 30, size4 = 30;
    int xOffset = 0, yOffset = 0; // from the centre
    int rotation = 0;             // thousandths of a degree, clockwise

    bool operator==(const MarkerGeometry&) const = default;
};

enum class TextPosition { LeftTop = 1, RightTop, LeftBottom, RightBottom };
enum class TextBackground { Transparent, Black, White };
enum class DateFormat { None, ShortWithTime, LongWithTime, IsoWithTime, Short, Long };

// What is written into a corner of the video.
struct MarkerText {
    static constexpr QRgb kAutomaticScaleColor = qRgb(255, 255, 0);
    static constexpr QRgb kAutomaticDateColor = qRgb(0, 255, 0);
    static constexpr QRgb kAutomaticClarityColor = qRgb(0, 0, 255);

    TextPosition position = TextPosition::RightBottom;
    int fontSize = 3;   // 0 to 6
    int fontWeight = 0; // normal, bold, heavy
    TextBackground background = TextBackground::Transparent;
    int scaleFontSize = 3;
    bool showScale = false;
    bool showMagnification = true; // the calibration's name, with the scale bar
    QRgb scaleColor = kAutomaticScaleColor;
    DateFormat dateFormat = DateFormat::None;
    QRgb dateColor = kAutomaticDateColor;
    bool showClarity = false;
    QRgb clarityColor = kAutomaticClarityColor;

    bool IsShown() const { return showScale || showClarity || dateFormat != DateFormat::None; }

    bool operator==(const MarkerText&) const = default;
};

// They are kept in the user's settings.
MarkerGeometry marker_get_geo(const Profile& profile);
void marker_set_geo(Profile& profile, const MarkerGeometry& marker);
MarkerText marker_get_txt(const Profile& profile);
void marker_set_txt(Profile& profile, const MarkerText& text);

// Whether captures get marker and watermark as well as the text, which they always get.
bool marker_get_captureafter(const Profile& profile);
void marker_set_captureafter(Profile& profile, bool on);
