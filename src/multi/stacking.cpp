#include "multi/stacking.h"

#include "base/memory.h"
#include "base/parallel.h"
#include "files/formats/naming.h"
#include "files/formats/ser.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "multi/register.h"
#include "platform/glossan/glossan.h"
#include "platform/sebrinox/matcher.h"
#include "platform/sebrinox/resize.h"
#include "platform/trelm/videofile.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QFileDialog>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {
constexpr int kAssumedFrames = 100; // of a video that doesn't tell its length

struct Frames {
    int64_t count;                    // 0: not known
    std::function<VideoFrame()> next; // without an image after the last one
};

Frames FramesOfVideo(const QString& path)
{
    try {
        const auto video = std::make_shared<VideoFile>(path);
        return {video->Duration() / std::max<int64_t>(1, video->FrameTime()),
                [video] { return video->Next().value_or(VideoFrame()); }};
    } catch (const Failure& failure) {
        throw Failure("ids_videofilestartfail", {path}, FailureText(failure).section(u'\n', 0, 0).remove(u':'));
    }
}

Frames FramesOfSer(const QString& path)
{
    const auto ser = std::make_shared<SerReader>(path);
    const int count = ser->Header().frameCount;
    const double sensorRatio = ser->Header().sensorRatio;
    return {count, [=, index = 0]() mutable {
                return VideoFrame{index < count ? ser->ReadFrame(index++) : PackedDib(), 0, sensorRatio};
            }};
}

class CStackingDlg : public CProgressDlg {
public:
    CStackingDlg(QWidget* parent, const QString& path) : CProgressDlg(parent, QFileInfo(path).fileName())
    {
        setWindowTitle(glossan_dlgtext("IDD_STACKING", u"Image Stacking"_s));
    }
};

void OnImageStacking(const Target& target)
{
    Shell& shell = target.shell;
    const QString filter =
        u"%1 (*.wmv *.asf *.avi *.mp4 *.m4v *.3gp *.3g2 *.3gp2 *.3gpp *.mov *.mkv *.flv *.rm *.rmvb *.264 *.h264 "
        "*.265 *.h265 *.ser);;%2 (*)"_s.arg(glossan_string("ids_videofiles"), glossan_string("ids_allfiles"));
    const QString path = QFileDialog::getOpenFileName(shell.Window(), {}, shell.GetNaming().recordFolder, filter);
    if (path.isEmpty()) return;
    SourceImage result = CStackingDlg(shell.Window(), path).Run(shell.GetServices().jobs, [path](Progress& progress) {
        return StackVideo(path, progress);
    });
    OpenResult(shell, std::move(result));
}
} // namespace

FrameStack::FrameStack() = default;
FrameStack::~FrameStack() = default;

void FrameStack::Add(const PackedDib& frame)
{
    PackedDib work = frame.BitCount() == 24 ? frame : ExpandDibTo24(frame);
    if (!m_matcher) {
        m_matcher = std::make_unique<FrameMatcher>(work);
        CheckMemory(int64_t(sizeof(Sum)) * work.Width() * work.Height());
        m_sums.resize(size_t(work.Width()) * work.Height());
        return AddCovered(work, {});
    }
    Progress unwatched;
    const PackedDib& first = m_matcher->Reference();
    DibResize(work, {first.Width(), first.Height()}, ResizeMethod::Automatic, unwatched);
    if (const auto found = m_matcher->Find(work)) AddCovered(WarpOntoReference(work, *found, first), *found);
}

void FrameStack::AddCovered(const PackedDib& aligned, const QTransform& found)
{
    const int width = aligned.Width(), height = aligned.Height();
    ForEachBand(height, aligned.Stride(), [&](int64_t first, int64_t last) {
        const double across = found.m11(), down = found.m12();
        for (int y = int(first); y < last; ++y) {
            const QPointF start = found.map(QPointF(0, y));
            const uint8_t* pixel = aligned.Row(y);
            Sum* sum = &m_sums[size_t(y) * width];
            for (int x = 0; x < width; ++x, pixel += 3, ++sum) {
                const double u = start.x() + x * across, v = start.y() + x * down;
                if (u < 0 || u > width - 1 || v < 0 || v > height - 1) continue;
                *sum = {sum->blue + pixel[0], sum->green + pixel[1], sum->red + pixel[2], sum->frames + 1};
            }
        }
    });
    ++m_count;
}

PackedDib FrameStack::CreateResultImage() const
{
    PackedDib result(m_matcher->Reference().Width(), m_matcher->Reference().Height(), 24);
    const auto rows = EditRows<Bgr<uint8_t>>(result);
    const Sum* sum = m_sums.data();
    for (int y = 0; y < result.Height(); ++y)
        for (int x = 0; x < result.Width(); ++x, ++sum)
            rows[y][x] = {uint8_t(sum->blue / sum->frames), uint8_t(sum->green / sum->frames),
                          uint8_t(sum->red / sum->frames)};
    return result;
}

SourceImage StackVideo(const QString& path, Progress& progress)
{
    const Frames frames = path.endsWith(u".ser"_s, Qt::CaseInsensitive) ? FramesOfSer(path) : FramesOfVideo(path);
    const double expected = frames.count > 0 ? double(frames.count) : kAssumedFrames;
    FrameStack stack;
    Pitch pitch;
    VideoFrame frame;
    for (double done = 0; (frame = frames.next()).image;) {
        progress.ThrowIfCancelled();
        stack.Add(frame.image);
        pitch.sensorRatio = frame.sensorRatio;
        progress.Report(std::min(++done, expected), expected);
    }
    if (stack.Count() < 2) throw Failure("ids_stackingfail");
    return {pitch, stack.CreateResultImage()};
}

void RegisterImageStacking(CommandTable& table)
{
    table.Add(Command{.id = {CommandOwner::MainFrame, 30253},
                      .text = "ids_menustacking",
                      .menu = "process",
                      .order = 130,
                      .run = OnImageStacking});
}
