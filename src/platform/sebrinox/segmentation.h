#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QColor>
#include <QLine>
#include <QRect>
#include <array>
#include <cfloat>

class QImage;

// Finding, measuring and drawing the objects of an image: colour of 24 or 30 to 48 bits, or grey of any depth. Values
// are in the image's own range, places in its pixels from the top left corner.

// The bit count of colour that has the image's range, since grey counts as colour with three equal channels. 0 for an
// image that can't be counted.
int CountedBitCount(const PackedDib& image);

enum class CountMethod { RgbHistogram, HsvHistogram, ColorCube, Watershed, OtsuDark, OtsuBright };

// Inclusive bounds. In HSV, r is the value, g the saturation and b the hue, each from 0 to the channel's maximum.
struct CountColorBox {
    int rmin = 0, rmax = 0, gmin = 0, gmax = 0, bmin = 0, bmax = 0;
    bool operator==(const CountColorBox&) const = default;
};

struct CountColorSample {
    CountColorBox box;
    bool invert = false; // takes its colours away from those of the samples before it
    bool operator==(const CountColorSample&) const = default;
};

// How a category finds its pixels. The watershed finds by itself whether the objects are the dark or the bright side.
struct CountMethodParam {
    bool enable = true;
    CountMethod method = CountMethod::RgbHistogram;
    CountColorBox box;                     // of the histogram methods
    std::vector<CountColorSample> samples; // of the colour cube
    bool operator==(const CountMethodParam&) const = default;
};

// How a category's objects are drawn, and the inclusive limits of those that count.
struct CountFilterParam {
    QColor color = Qt::red;
    double minArea = 0, maxArea = FLT_MAX;
    double minPerimeter = 0, maxPerimeter = FLT_MAX;
};

struct SegmentationCategory {
    CountMethodParam method;
    CountFilterParam filter;
};

enum class CountScene {
    Grains,    // what touches is separated, by every method
    Particles, // only the watershed separates
    Phases,    // all pixels of a category are one object, also those at the border
};
enum class OutlineStyle { Outline, Filled, None };

struct SegmentationSettings {
    CountScene scene = CountScene::Grains;
    OutlineStyle outline = OutlineStyle::Filled;
    bool fillHoles = false;
    bool cleanBorders = false; // drops what touches the edge of the counted region
};

struct CountResultRecord {
    int id; // the number of the object, from 1
    int category;
    QPointF centre;
    double intensity; // the mean brightness
    double area, perimeter;
    QRect bounds;
};

// The objects of one run, by category and then from the top. It never changes, so any thread may read it.
struct SegmentationResult {
    struct Span {
        int begin, end, id;
    };
    std::vector<CountResultRecord> objects;
    double totalArea = 0;                // of the counted region
    std::vector<std::vector<Span>> rows; // for each row of the image, from the left
    std::vector<QColor> colors;          // of the categories
    std::vector<int> covered;            // categories without objects, only because earlier ones have their pixels
    OutlineStyle outline = OutlineStyle::None;
    CountScene scene = CountScene::Grains;

    int ObjectAt(QPoint pixel) const; // its id; 0 for none

    // A transparent picture with the objects, to be laid over the image: its pixel (x, y) shows the image's point
    // origin + (x, y) / zoom. The highlighted ids, in ascending order, stand out in every style. Takes as long as the
    // picture is large, however many objects there are.
    QImage Overlay(QSize size, QPointF origin, double zoom, std::span<const int> highlighted = {}) const;
};
using SharedSegmentation = std::shared_ptr<const SegmentationResult>;

// Counts of the values 0..maximum, and the upper bounds that a new range starts with: red, green, blue, or value,
// saturation, hue.
struct SegmentationHistogram {
    std::array<std::vector<int>, 3> counts;
    std::array<int, 3> upperBounds;
};

// The counting of one image. Functions that take a Progress segment the image again: they belong into a job, which
// works on a Clone. A clone whose job was cancelled is of no further use.
class SegmentationSession {
public:
    static SegmentationSession dulex_segm_init(const PackedDib& image, const SegmentationSettings& settings);
    SegmentationSession(SegmentationSession&&) = default;
    SegmentationSession& operator=(SegmentationSession&&) = default;
    SegmentationSession Clone() const { return *this; } // shares the pixels and the result

    // Where categories overlap, the earlier one gets the pixels. A disabled one keeps its number.
    void dulex_segm_pro(std::vector<SegmentationCategory> categories, Progress& progress);
    void dulex_segm_del(int category, Progress& progress);
    void dulex_segm_global(const SegmentationSettings& settings, Progress& progress);
    bool dulex_segm_roi(const QRect& region, Progress& progress);     // null: the whole image. True: it has changed
    void dulex_segm_split_add(const QLine& line, Progress& progress); // parts the objects that it crosses
    void dulex_segm_split_undo(Progress& progress);                   // the last one
    bool HasSplits() const { return !m_splits.empty(); }

    const SharedSegmentation& dulex_segm_result() const { return m_result; }                              // never null
    SharedSegmentation dulex_segm_render(const SegmentationCategory& category, Progress& progress) const; // a preview

    const PackedDib& dulex_segm_inimg() const { return m_image; }
    PackedDib dulex_segm_outimg() const; // a copy of 24 bits with the result drawn in

    SegmentationHistogram dulex_segm_histogram_rgb() const { return Histogram(true); }
    SegmentationHistogram dulex_segm_histogram_hsv() const { return Histogram(false); }

    // The mean colour of the pixels around one, up to reach away, in the order of the histograms; nothing outside the
    // image.
    std::optional<std::array<int, 3>> dulex_segm_pos(bool rgb, QPoint pixel, int reach) const;

private:
    SegmentationSession() = default;
    SegmentationSession(const SegmentationSession&) = default;
    SharedSegmentation Segment(const std::vector<SegmentationCategory>& categories, Progress& progress) const;
    SegmentationHistogram Histogram(bool rgb) const;

    PackedDib m_image;
    SegmentationSettings m_settings;
    QRect m_region;
    std::vector<QLine> m_splits;
    std::vector<SegmentationCategory> m_categories;
    SharedSegmentation m_result;
};
