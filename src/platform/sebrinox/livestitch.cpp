#include "platform/sebrinox/livestitch.h"

#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/frameshift.h"

#include <opencv2/imgproc.hpp>

// Frames are never matched with the one before, whose errors would add up, but with key frames that stay. So a place
// that is visited again is found where it was.

namespace {

constexpr int kWorkingWidths[]{480, 640, 900, 1280, 1920};
constexpr double kThresholds[]{0.25, 0.35, 0.45, 0.55, 0.65};
constexpr double kSafeMargin = 0.2; // above the threshold, for a good match
constexpr double kMinOverlap = 0.2; // with which a frame is still placed
constexpr double kKeyOverlap = 0.7; // a frame that shares less with every key frame becomes one
constexpr double kMinSharpness = 0.7, kSharper = 1.15;
constexpr int kSearched = 16;           // key frames that one frame of a lost stage is compared with
constexpr int kExpandingFrames = 15;    // so long the status tells of a growth
constexpr int64_t kMaxPixels = 1 << 30; // of a panorama

struct KeyFrame {
    FrameSignature signature;
    QPointF place;
};

struct Placement {
    KeyFrame* key;
    QPointF place;
    double score, sharpness;
};

class LiveStitch : public LiveStitchSession {
public:
    LiveStitch(QSize size, const LiveStitchOptions& options)
        : LiveStitchSession(size), m_workingWidth(kWorkingWidths[std::clamp(options.precision, 0, 4)]),
          m_threshold(kThresholds[std::clamp(options.threshold, 0, 4)]),
          m_background(options.background), m_status{.canvas = {QPoint(-2 * size.width(), -size.height()), size * 4}}
    {
    }

    StitchStatus Status() const override
    {
        const std::lock_guard lock(m_mutex);
        return m_status;
    }
    PackedDib sebrinox_stitch_readdata(const QRect& region, QSize size) const override
    {
        const std::lock_guard lock(m_mutex);
        return m_canvas.Render(region, size, m_background);
    }
    PackedDib Panorama(bool autoCrop) override;

private:
    void AddColorFrame(const PackedDib& frame) override;
    void Begin(const PackedDib& frame, FrameSignature signature);
    double Overlap(QPointF a, QPointF b) const;
    std::vector<KeyFrame*> KeysAround(QPointF place, size_t count);
    std::vector<Placement> MatchAll(const std::vector<KeyFrame*>& keys, const FrameSignature& signature,
                                    std::optional<QPointF> near) const;
    std::optional<Placement> Locate(const FrameSignature& signature);
    bool UpdateKeys(FrameSignature signature, Placement& placement);
    void Accept(const PackedDib& frame, QPoint corner, bool paint);
    void PaintPending();
    void Grow();

    const int m_workingWidth;
    const double m_threshold;
    const StitchBackground m_background;
    std::deque<KeyFrame> m_keys;
    QPointF m_place;
    bool m_hasMatched = false;
    size_t m_nextSearched = 0;
    int m_sinceGrowth = kExpandingFrames;
    cv::Mat m_gray;

    mutable std::mutex m_mutex; // guards what follows
    LiveCanvas m_canvas;
    StitchStatus m_status;
    PackedDib m_pending; // the last frame that was fit to be painted, unless it has been
    QPoint m_pendingCorner, m_paintedCorner;
};

double LiveStitch::Overlap(QPointF a, QPointF b) const
{
    return std::max(0.0, 1 - std::abs(a.x() - b.x()) / FrameSize().width()) *
           std::max(0.0, 1 - std::abs(a.y() - b.y()) / FrameSize().height());
}

// Those that overlap most, first.
std::vector<KeyFrame*> LiveStitch::KeysAround(QPointF place, size_t count)
{
    std::vector<KeyFrame*> keys;
    for (KeyFrame& key : m_keys)
        if (Overlap(key.place, place) >= kMinOverlap) keys.push_back(&key);
    std::ranges::sort(keys, std::greater(), [&](const KeyFrame* key) { return Overlap(key->place, place); });
    keys.resize(std::min(count, keys.size()));
    return keys;
}

// The matches that reach the threshold. Matrix rows count from the bottom, so y changes its sign.
std::vector<Placement> LiveStitch::MatchAll(const std::vector<KeyFrame*>& keys, const FrameSignature& signature,
                                            std::optional<QPointF> near) const
{
    std::vector<Placement> placements(keys.size());
    Progress progress;
    ForEachItem(int(keys.size()), progress, [&](int index) {
        KeyFrame& key = *keys[size_t(index)];
        const auto match = near
                               ? key.signature.Refine(signature, {near->x() - key.place.x(), key.place.y() - near->y()})
                               : key.signature.Find(signature, kMinOverlap);
        if (match)
            placements[size_t(index)] = {&key, key.place + QPointF(match->shift.x, -match->shift.y), match->score,
                                         match->sharpness};
    });
    std::erase_if(placements, [this](const Placement& placement) { return placement.score < m_threshold; });
    return placements;
}

std::optional<Placement> LiveStitch::Locate(const FrameSignature& signature)
{
    if (const auto near = MatchAll(KeysAround(m_place, 1), signature, {}); !near.empty()) return near.front();

    // After a jump the stage may be anywhere. Among so many candidates, only a safe match is believed.
    std::vector<KeyFrame*> keys;
    while (keys.size() < std::min<size_t>(kSearched, m_keys.size()))
        keys.push_back(&m_keys[m_nextSearched++ % m_keys.size()]);
    const std::vector<Placement> found = MatchAll(keys, signature, {});
    const auto best = std::ranges::max_element(found, {}, &Placement::score);
    if (best == found.end() || best->score < m_threshold + kSafeMargin) return std::nullopt;
    return *best;
}

// True when the frame shows its place better than the key frame did.
bool LiveStitch::UpdateKeys(FrameSignature signature, Placement& placement)
{
    const std::vector<KeyFrame*> around = KeysAround(placement.place, 8);
    if (!around.empty() && Overlap(around.front()->place, placement.place) >= kKeyOverlap) {
        if (placement.sharpness < kSharper || around.front() != placement.key) return false;
        *placement.key = {std::move(signature), placement.place};
        return true;
    }
    // A new one is tied to all its neighbours, also to those of an earlier pass, which keeps the passes together.
    QPointF sum;
    double weights = 0;
    for (const Placement& other : MatchAll(around, signature, placement.place)) {
        const double weight = other.score * Overlap(other.key->place, other.place);
        sum += other.place * weight;
        weights += weight;
    }
    if (weights > 0) placement.place = sum / weights;
    m_keys.push_back({std::move(signature), placement.place});
    return false;
}

// Until something has matched, the first frame may show nothing that could: the next takes its place.
void LiveStitch::Begin(const PackedDib& frame, FrameSignature signature)
{
    m_keys = {{std::move(signature), {}}};
    const std::lock_guard lock(m_mutex);
    m_canvas.Clear();
    Accept(frame, {}, true);
}

void LiveStitch::AddColorFrame(const PackedDib& frame)
{
    cv::cvtColor(ReadMat(frame), m_gray, cv::COLOR_BGR2GRAY);
    FrameSignature signature(m_gray, m_workingWidth);
    std::optional<Placement> placement = Locate(signature);
    if (!placement && !m_hasMatched) return Begin(frame, std::move(signature));
    m_hasMatched = true;
    const bool isSharp = placement && placement->sharpness >= kMinSharpness;
    const bool isBetter = isSharp && UpdateKeys(std::move(signature), *placement);

    const std::lock_guard lock(m_mutex);
    m_status.expanding = ++m_sinceGrowth < kExpandingFrames;
    m_status.percentage = placement ? 100 * placement->score : -1;
    m_status.quality = !placement                                     ? StitchQuality::Lost
                       : !isSharp                                     ? StitchQuality::Blurred
                       : placement->score < m_threshold + kSafeMargin ? StitchQuality::Weak
                                                                      : StitchQuality::Good;
    if (!isSharp) PaintPending();
    if (!placement) return;
    const bool rests = (placement->place - std::exchange(m_place, placement->place)).manhattanLength() < 0.5;
    m_status.frame = m_place.toPoint();
    const double moved = 1 - Overlap(m_status.frame, m_paintedCorner);
    if (isSharp) Accept(frame, m_status.frame, isBetter || moved > 0.1 || (rests && moved > 0.005));
}

// Not every frame is painted: each seam blends two of them, and many seams would blur the whole. The others only fill
// what would stay empty between those that are.
void LiveStitch::Accept(const PackedDib& frame, QPoint corner, bool paint)
{
    const QRect painted = m_canvas.Painted() | QRect(corner, FrameSize());
    if (int64_t(painted.width()) * painted.height() > kMaxPixels) throw Failure("ids_memory");
    m_pending = frame;
    const bool hasMoved = std::exchange(m_pendingCorner, corner) != corner;
    if (paint)
        PaintPending();
    else if (hasMoved)
        m_canvas.Paint(frame, corner, true);
    Grow();
}

void LiveStitch::PaintPending()
{
    if (!m_pending) return;
    m_canvas.Paint(std::exchange(m_pending, {}), m_pendingCorner);
    m_paintedCorner = m_pendingCorner;
    ++m_status.version;
}

// Keeps half a frame free on all sides of the present one.
void LiveStitch::Grow()
{
    const int width = FrameSize().width(), height = FrameSize().height();
    const QRect frame(m_pendingCorner, FrameSize());
    QRect& canvas = m_status.canvas;
    const QRect before = canvas;
    canvas.adjust(frame.left() - canvas.left() < width / 2 ? -width : 0,
                  frame.top() - canvas.top() < height / 2 ? -height : 0,
                  canvas.right() - frame.right() < width / 2 ? width : 0,
                  canvas.bottom() - frame.bottom() < height / 2 ? height : 0);
    if (canvas != before) m_sinceGrowth = 0;
}

PackedDib LiveStitch::Panorama(bool autoCrop)
{
    const std::lock_guard lock(m_mutex);
    PaintPending();
    if (m_canvas.Painted().isEmpty()) return {};
    const QRect region = autoCrop ? m_canvas.Painted() : m_status.canvas;
    const bool isChequered = m_background == StitchBackground::Chequer;
    return m_canvas.Render(region, region.size(), isChequered ? StitchBackground::Black : m_background);
}

} // namespace

std::unique_ptr<LiveStitchSession> sebrinox_stitch_newV3(QSize frameSize, const LiveStitchOptions& options)
{
    return std::make_unique<LiveStitch>(frameSize, options);
}
