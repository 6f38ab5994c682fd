/*
 * Colours an image by its luminance, using a named map or a gradient between two colours. A map is
 * a function from a position in 0..1 to a colour, which MapPlane() samples at the map's control
 * points and joins by straight lines, one channel at a time. BuildColorMapTable() collects the
 * three planes, and DibPseudoColor() looks up the luminance of each colour in them. A gradient
 * names its map by the position in kMaps counted from 1, so reordering that table changes what
 * existing numbers mean.
 */
#include "image/colormaps.h"

#include "image/composite.h"
#include "image/pixels.h"
#include "image/publishedmaps.h"

#include <cmath>

namespace {

using Point = std::array<double, 3>; // red, green and blue, 0..1

// The count must be at least 2, since positions are divided by count - 1.
struct PseudoColorMap {
    const char* name;
    int count;                // of control points
    Point (*point)(double x); // the one at x = k / (count - 1); brought into 0..1 afterwards
};

double Clamp(double value)
{
    return std::clamp(value, 0.0, 1.0);
}

template <const auto& millionths> Point Listed(double x)
{
    // Three numbers make a point. For the nine of Parula, x = 0.5 gives point 4, which starts at
    // number 12: 0.2196, 0.7255, 0.6196.
    const int* point = millionths + 3 * std::lround(x * double(std::size(millionths) / 3 - 1));
    return {point[0] / 1e6, point[1] / 1e6, point[2] / 1e6};
}

// A lookup table of 8 bits that runs straight between some of its entries: index, red, green, blue.
template <const auto& keys> Point Keyed(double x)
{
    const auto index = int(std::lround(x * 255));
    // Starts at the second key, so that there is one before it. The keys must ascend from 0 to
    // 255, or an index might find no pair. In Spot, index 64 is halfway between 43 and 85, which
    // gives 0, 103 and 230.
    const auto* key = std::find_if(std::begin(keys) + 1, std::end(keys), [=](auto& k) { return k[0] >= index; });
    const auto &from = key[-1], &to = *key;
    const double t = double(index - from[0]) / (to[0] - from[0]);
    const auto value = [&](int channel) { return std::round(std::lerp(from[channel], to[channel], t)) / 255; };
    return {value(1), value(2), value(3)};
}

constexpr int kSpotKeys[][4] = {{0, 63, 67, 77},    {1, 64, 64, 64},   {2, 64, 64, 64},
                                {43, 0, 0, 255},    {85, 0, 205, 205}, {128, 0, 205, 0},
                                {191, 255, 255, 0}, {254, 255, 0, 0},  {255, 255, 255, 255}};
constexpr int kSpectrumKeys[][4] = {{0, 0, 0, 0},       {34, 0, 0, 245},    {71, 0, 246, 255},
                                    {108, 0, 255, 0},   {128, 137, 255, 0}, {140, 221, 255, 0},
                                    {146, 255, 255, 0}, {200, 255, 0, 0},   {255, 255, 255, 255}};
constexpr int kParulaPoints[] = {207800, 164700, 529400, 11800,  388200, 882400, 78400,  521600, 831400,
                                 23500,  654900, 776500, 219600, 725500, 619600, 572500, 749000, 451000,
                                 851000, 729400, 337300, 988200, 807800, 180400, 976500, 984300, 54900};

Point Heat(double x)
{
    // Red rises over the first three eighths, green over the next three and blue over the last
    // quarter.
    return {Clamp(x / 0.375), Clamp((x - 0.375) / 0.375), Clamp(4 * (x - 0.75))};
}

Point Bone(double x)
{
    const Point heat = Heat(x);
    // Seven parts of grey and one of Heat, with red and blue exchanged.
    return {(7 * x + heat[2]) / 8, (7 * x + heat[1]) / 8, (7 * x + heat[0]) / 8};
}

Point Pink(double x)
{
    const Point heat = Heat(x);
    return {std::sqrt((2 * x + heat[0]) / 3), std::sqrt((2 * x + heat[1]) / 3), std::sqrt((2 * x + heat[2]) / 3)};
}

Point Jet(double x)
{
    // Three tents with their peaks at 0.75, 0.5 and 0.25. They reach 1.5, and cutting them to 1
    // afterwards makes flat tops.
    return {1.5 - std::abs(4 * x - 3), 1.5 - std::abs(4 * x - 2), 1.5 - std::abs(4 * x - 1)};
}

Point Rainbow(double x)
{
    // Red falls to 0 at 0.6, is negative and so cut to 0 up to 0.8, and then rises again to 2/3,
    // which ends the map in violet.
    return {x <= 0.8 ? 3 - 5 * x : (x - 0.8) * 10 / 3, std::min(2.5 * x, 4 - 5 * x), 5 * x - 3};
}

Point Hue(double x)
{
    return {std::abs(6 * x - 3) - 1, 2 - std::abs(6 * x - 2), 2 - std::abs(6 * x - 4)};
}

// Twilight from its middle on, backwards.
Point TwilightShifted(double x)
{
    constexpr int kCount = std::size(kTwilightPoints) / 3;
    // With n points, x = 0 takes entry n / 2 - 1. The index goes down to 0, continues at n - 1 and
    // ends at n / 2.
    const auto index = (kCount - 1 - std::lround(x * (kCount - 1)) + kCount / 2) % kCount;
    return Listed<kTwilightPoints>(double(index) / (kCount - 1));
}

// clang-format off
const PseudoColorMap kMaps[] = {
    {"Spot", 256, Keyed<kSpotKeys>},
    {"Spring", 64, [](double x) { return Point{1, x, 1 - x}; }},
    {"Summer", 64, [](double x) { return Point{x, 0.5 + 0.5 * x, 0.4}; }},
    {"Autumn", 64, [](double x) { return Point{1, x, 0}; }},
    {"Winter", 11, [](double x) { return Point{0, x, 1 - 0.5 * x}; }},
    {"Bone", 64, Bone},
    {"Jet", 256, Jet},
    {"Rainbow", 64, Rainbow},
    {"Deepgreen", 64, [](double x) { return Point{3 * x - 2, x, 1.5 * x - 0.5}; }},
    {"Ocean", 64, [](double x) { return Point{3 * x - 2, 1.5 * x - 0.5, x}; }},
    {"Cool", 64, [](double x) { return Point{x, 1 - x, 1}; }},
    {"Hsv", 64, Hue},
    {"Pink", 64, Pink},
    {"Hot", 64, [](double x) { return Point{2.5 * x, 2.5 * x - 1, 5 * x - 4}; }},
    {"Parula", 9, Listed<kParulaPoints>},
    {"Magma", 256, Listed<kMagmaPoints>},
    {"Inferno", 256, Listed<kInfernoPoints>},
    {"Plasma", 256, Listed<kPlasmaPoints>},
    {"Viridis", 256, Listed<kViridisPoints>},
    {"Cividis", 256, Listed<kCividisPoints>},
    {"Twilight", 510, Listed<kTwilightPoints>},
    {"Twshifted", 510, TwilightShifted},
    {"Turbo", 256, Listed<kTurboPoints>},
    {"Red", 2, [](double x) { return Point{x, 0, 0}; }},
    {"Green", 2, [](double x) { return Point{0, x, 0}; }},
    {"Blue", 2, [](double x) { return Point{0, 0, x}; }},
    {"Spectrum", 256, Keyed<kSpectrumKeys>},
};
// clang-format on

std::vector<uint16_t> MapPlane(const PseudoColorMap& map, size_t channel, int entries, int scale)
{
    std::vector<float> points;
    for (int k = 0; k < map.count; ++k)
        points.push_back(float(Clamp(map.point(double(k) / (map.count - 1))[channel])));
    // The distance between two control points in table entries: 64 points over 256 entries are 255
    // / 63, about 4.05, apart.
    const float step = float(entries - 1) / float(map.count - 1);
    std::vector<uint16_t> plane;
    for (int j = 0, k = 0; j < entries; ++j) {
        // Moves on to the last control point at or before entry j. Stopping at count - 2 leaves a
        // point k + 1 to interpolate to, for the last entry too.
        while (k < map.count - 2 && float(k + 1) * step <= float(j))
            ++k;
        const float value = (points[k + 1] - points[k]) * (float(j) - float(k) * step) / step + points[k];
        // Truncates, unlike GradientPlane(), which rounds.
        plane.push_back(uint16_t(std::clamp(int(value * float(scale)), 0, scale)));
    }
    return plane;
}

std::vector<uint16_t> GradientPlane(int start, int end, int entries, int scale)
{
    std::vector<uint16_t> plane;
    for (int j = 0; j < entries; ++j) {
        // Needs at least two entries. From 100 to 200 over 256 entries, entry 51 has t = 0.2 and
        // gets 120 at a scale of 255.
        const double t = double(j) / (entries - 1);
        plane.push_back(uint16_t(std::lround((end / 255.0 * t + start / 255.0 * (1 - t)) * scale)));
    }
    return plane;
}

} // namespace

std::vector<const char*> GetPseudoColorMapNames()
{
    std::vector<const char*> names;
    for (const PseudoColorMap& map : kMaps)
        names.push_back(map.name);
    return names;
}

QByteArray PseudoColorMapKey(const char* name)
{
    // "Jet" gives "ids_psjet", so renaming a map changes its key as well.
    return "ids_ps" + QByteArray(name).toLower();
}

ColorMapTable BuildColorMapTable(const ColorGradient& gradient, int entries, int scale)
{
    if (gradient.map == ColorGradient::kTwoColors) {
        const auto plane = [&](int (*channel)(QRgb)) {
            return GradientPlane(channel(gradient.start), channel(gradient.end), entries, scale);
        };
        return {plane(qRed), plane(qGreen), plane(qBlue)};
    }
    // An unknown number gives empty planes, by which DibPseudoColor() recognizes it.
    if (gradient.map < 1 || gradient.map > std::ssize(kMaps)) return {};
    const auto plane = [&](size_t channel) { return MapPlane(kMaps[gradient.map - 1], channel, entries, scale); };
    return {plane(0), plane(1), plane(2)};
}

bool DibPseudoColor(PackedDib& image, const ColorGradient& gradient)
{
    if (!image) return false;
    // Deep grey is converted to a colour format first, as its pixels have no separate channels to
    // fill. The image itself is replaced after the table is known to exist, so a failure leaves it
    // as it was.
    PackedDib colors = image.Kind() == PixelKind::Gray16 ? DeepGrayToColor(image) : image;
    const int max = ColorMax(colors);
    const ColorMapTable table = BuildColorMapTable(gradient, max + 1, max);
    if (table.red.empty()) return false;
    image = std::move(colors);
    MapColors(image, [max, red = table.red.data(), green = table.green.data(), blue = table.blue.data()](auto color) {
        using Sample = decltype(color.red);
        // The table has max + 1 entries, so max is the last valid index.
        const int index = std::min(Luminance(color), max);
        color.red = Sample(red[index]);
        color.green = Sample(green[index]);
        color.blue = Sample(blue[index]);
        return color;
    });
    return true;
}
