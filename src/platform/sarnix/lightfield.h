#pragma once

#include "base/packeddib.h"

#include <QRect>
#include <QSize>

// The light that a lens throws on a sensor, as a grid of the pixels that are read out. Kept is its square root: on that
// scale the noise of light is the same everywhere, which makes a frame cheap to draw.
class LightField {
public:
    LightField() = default;
    LightField(QSize size, int channels); // 1, or 3: blue, green, red

    QSize Size() const { return {m_block.Width(), m_block.Height()}; }
    int Channels() const { return m_channels; }
    bool IsNull() const { return m_block.IsNull(); }

    // From the top. 65535 is the brightest that the scene has.
    uint16_t* Row(int y) { return m_rows + y * m_stride; }
    const uint16_t* At(int x, int y) const { return m_rows + y * m_stride + ptrdiff_t(x) * m_channels; }

private:
    PackedDib m_block; // for its memory, which is reused from one field to the next
    uint16_t* m_rows = nullptr;
    ptrdiff_t m_stride = 0;
    int m_channels = 1;
};

// What of a scene is wanted, in pixels of the sensor.
struct SceneView {
    QSize sensor;
    int margin = 0; // seen around the sensor, so that the scene can move
    int scale = 1;  // bin factor
    int focus = 0;
    QPoint stage{};  // where the sensor's corner is on the slide, which has no end
    double zoom = 1; // of the slide, about the sensor's middle
    bool operator==(const SceneView&) const = default;

    QSize FieldSize() const;
    double ToSensor(int fieldPixel) const { return (fieldPixel + 0.5) * scale - margin; } // the middle of the pixel
};

// The two scenes, each as large as the sensor that looks at it. They are made of shapes and drawn for one focus.
constexpr QSize kSlide(3840, 2160), kSky(3072, 2048);
constexpr int kSceneEdge = 100; // they continue so far around the sensor
LightField DrawSlide(const SceneView& view);
LightField DrawSky(const SceneView& view);

// How the picture is turned: flipped first, then rotated clockwise.
struct Orientation {
    bool flipHorizontal = false;
    bool flipVertical = false;
    int rotation = 0;
    bool operator==(const Orientation&) const = default;

    QSize Turned(QSize size) const { return rotation % 180 ? size.transposed() : size; }
    QRect Turned(const QRect& rect, QSize whole) const; // where a part of the whole lies afterwards
};
LightField Turn(const LightField& field, const Orientation& orientation);
