#include "multi/stacking.h"

#include "base/answer.h"
#include "base/capturetime.h"
#include "base/memory.h"
#include "base/parallel.h"
#include "files/formats/naming.h"
#include "files/formats/ser.h"
#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "multi/register.h"
#include "platform/glossan/glossan.h"
#include "platform/sebrinox/matcher.h"
#include "platform/sebrinox/resize.h"
#include "platform/trelm/recording.h"
#include "platform/trelm/videofile.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/filedialogs.h"
#include "widgets/progressdlg.h"

#include <QFileDialog>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {
constexpr int kAssumedFrames = 100; // of a video that doesn't tell its length

struct Frames {
    int64_t count;                    // 0: not known
    std::function<VideoFrame()> next; // without an image after the last one
    CaptureInfo capture{};
};

Frames FramesOfVideo(const QString& path)
{
    try {
        const auto video = std::make_shared<VideoFile>(path);
        return {video->Duration() / std::max<int64_t>(1, video->FrameTime()),
                [video] { return video->Next().value_or(VideoFrame()); }};
    } catch (const Failure& failure) {
        throw Failure("ids_videofilestartfail", {path}, failure.Detail());
    }
}

Frames FramesOfSer(const QString& path)
{
    const auto ser = std::make_shared<SerReader>(path);
    const int count = ser->Header().frameCount;
    const double sensorRatio = ser->Header().sensorRatio;
    return {count,
            [=, index = 0]() mutable {
                return VideoFrame{index < count ? ser->ReadFrame(index++) : PackedDib(), 0, sensorRatio};
            },
            CaptureOfSer(ser->Header())};
}

class CStackingDlg : public CProgressDlg {
public:
    CStackingDlg(QWidget* parent, const QString& path) : CProgressDlg(parent, QFileInfo(path).fileName())
    {
        setWindowTitle(glossan_dlgtext("IDD_STACKING", u"Image Stacking"_s));
    }
};

// The recording in front, or else the folder of the newest ones. As long as that isn't there, the one in which it will
// be: the dialog would take the last part of the path for a file's name.
QString ProposedVideo(Shell& shell)
{
    const ChildWindow* front = shell.ActiveWindow();
    if (front && WindowKinds{WindowKind::Ser, WindowKind::Playback}.Has(front->Kind())) return front->Path();
    return AnswerOr(QString(), [newest = shell.GetNaming().GetRecordFolder(false)] {
        QString folder = newest;
        while (!QFileInfo(folder).isDir())
            folder = QFileInfo(folder).path();
        return folder;
    });
}

void OnImageStacking(const Target& target)
{
    Shell& shell = target.shell;
    const QStringList videos =
        u"wmv asf avi mp4 m4v 3gp 3g2 3gp2 3gpp mov mkv flv rm rmvb 264 h264 265 h265 ser"_s.split(u' ');
    const QString filter = FileFilter(glossan_string("ids_videofiles"), videos) + u";;"_s + AllFiles();
    const QString path = AskOpenPath(shell.Window(), QFileDialog::tr("Open"), {ProposedVideo(shell)}, filter);
    if (path.isEmpty()) return;
    const auto stack = Leavable([path](Progress& progress) { return StackVideo(path, progress); });
    SourceImage result = CStackingDlg(shell.Window(), path).Run(shell.GetServices().jobs, stack);
    OpenResult(shell, std::move(result));
}
} // namespace

FrameStack::FrameStack() = default;
FrameStack::~FrameStack() = default;

void FrameStack::Add(const PackedDib& frame)
{
    PackedDib work = IsDeep(frame) ? frame : ExpandDibTo24(frame);
    if (!m_matcher) {
        m_matcher = std::make_unique<FrameMatcher>(work);
        CheckMemory(int64_t(sizeof(Sum)) * work.Width() * work.Height());
        m_sums.resize(size_t(work.Width()) * work.Height());
        return AddCovered(work, {});
    }
    // The sums are full after 65,000 frames of 16 bits. More would change nothing that can be seen.
    if (m_count >= int64_t(UINT32_MAX) / SampleMax(work.BitCount())) return;
    Progress unwatched;
    const PackedDib& first = m_matcher->Reference();
    DibResize(work, {first.Width(), first.Height()}, ResizeMethod::Automatic, unwatched);
    if (const auto found = m_matcher->Find(work)) AddCovered(WarpOntoReference(work, *found, first), *found);
}

void FrameStack::AddCovered(const PackedDib& aligned, const QTransform& found)
{
    const int width = aligned.Width(), height = aligned.Height();
    WithPixelType(aligned.BitCount(), [&]<class Pixel>(Pixel) {
        const ColorOf colorOf(aligned);
        const auto rows = ReadRows<Pixel>(aligned);
        ForEachBand(height, aligned.Stride(), [&](int64_t first, int64_t last) {
            const double across = found.m11(), down = found.m12();
            for (int64_t y = first; y < last; ++y) {
                const QPointF start = found.map(QPointF(0, double(y)));
                const auto pixels = rows[y];
                Sum* sum = &m_sums[size_t(y) * width];
                for (int x = 0; x < width; ++x, ++sum) {
                    const double u = start.x() + x * across, v = start.y() + x * down;
                    if (u < 0 || u > width - 1 || v < 0 || v > height - 1) continue;
                    const auto color = colorOf(pixels[x]);
                    *sum = {sum->blue + color.blue, sum->green + color.green, sum->red + color.red, sum->frames + 1};
                }
            }
        });
    });
    ++m_count;
}

// white: of the frames. Scaled before the division: the mean of many frames has levels between theirs.
template <class Sample> Bgr<Sample> FrameStack::Mean(const Sum& sum, int white)
{
    constexpr uint64_t kWhite = std::numeric_limits<Sample>::max();
    const uint64_t whole = uint64_t(sum.frames) * white;
    const auto mean = [&](uint64_t samples) { return Sample(std::min(kWhite, samples * kWhite / whole)); };
    return {mean(sum.blue), mean(sum.green), mean(sum.red)};
}

PackedDib FrameStack::CreateResultImage() const
{
    const PackedDib& first = m_matcher->Reference();
    const int width = first.Width(), height = first.Height(), white = SampleMax(first.BitCount());
    const bool isGray = first.Kind() == PixelKind::Gray16, isDeepColor = first.Kind() == PixelKind::Bgr48;
    PackedDib result(width, height, isGray ? 16 : isDeepColor ? 48 : 24);
    const PixelRows<Sum, const uint8_t> sums(reinterpret_cast<const uint8_t*>(m_sums.data()), 1,
                                             -int64_t(sizeof(Sum)) * width); // the top row is the first
    if (isGray)
        ConvertPixels(width, height, sums, EditRows<uint16_t>(result),
                      [=](const Sum& sum) { return Mean<uint16_t>(sum, white).green; });
    else if (isDeepColor)
        ConvertPixels(width, height, sums, EditRows<Bgr<uint16_t>>(result),
                      [=](const Sum& sum) { return Mean<uint16_t>(sum, white); });
    else
        ConvertPixels(width, height, sums, EditRows<Bgr<uint8_t>>(result),
                      [=](const Sum& sum) { return Mean<uint8_t>(sum, white); });
    return result;
}

SourceImage StackVideo(const QString& path, Progress& progress)
{
    AwaitRecording(path, progress);
    const Frames frames = path.endsWith(u".ser"_s, Qt::CaseInsensitive) ? FramesOfSer(path) : FramesOfVideo(path);
    const double expected = frames.count > 0 ? double(frames.count) : kAssumedFrames;
    FrameStack stack;
    PixelScale pixelScale;
    CaptureInfo capture = frames.capture;
    int sampleBits = 0;
    VideoFrame frame;
    for (double done = 0; (frame = frames.next()).image;) {
        progress.ThrowIfCancelled();
        stack.Add(frame.image);
        pixelScale.sensorRatio = frame.sensorRatio;
        if (capture.originalTime.isEmpty() && frame.taken.isValid()) capture.originalTime = CaptureTimeOf(frame.taken);
        sampleBits = SampleBits(frame.image);
        progress.Report(std::min(++done, expected), expected);
    }
    if (stack.Count() < 2) throw Failure("ids_stackingfail");
    PackedDib result = stack.CreateResultImage();
    ImageInfo info;
    if (sampleBits == 16) FitDisplayDepth(result, info); // others are scaled up, by the depth that their file tells
    return {pixelScale, std::move(result), info.storedBits, capture};
}

void RegisterImageStacking(CommandTable& table)
{
    table.Add(Command{.id = {CommandOwner::MainFrame, 30253},
                      .text = "ids_menustacking",
                      .menu = "process",
                      .order = 130,
                      .run = OnImageStacking});
}
