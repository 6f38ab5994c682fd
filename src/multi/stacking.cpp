#include "multi/stacking.h"

#include "base/parallel.h"
#include "files/formats/naming.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "multi/register.h"
#include "multi/sources.h"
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

VideoFile OpenVideo(const QString& path)
{
    try {
        return VideoFile(path);
    } catch (const Failure& failure) {
        throw Failure("ids_videofilestartfail", {path}, FailureText(failure).section(u'\n', 0, 0).remove(u':'));
    }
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
        "*.265 *.h265);;%2 (*)"_s.arg(glossan_string("ids_videofiles"), glossan_string("ids_allfiles"));
    const QString path = QFileDialog::getOpenFileName(shell.Window(), {}, shell.GetNaming().recordFolder, filter);
    if (path.isEmpty()) return;
    PackedDib result = CStackingDlg(shell.Window(), path).Run(shell.GetServices().jobs, [path](Progress& progress) {
        return StackVideo(path, progress);
    });
    OpenResult(shell, std::move(result), 0);
}
} // namespace

FrameStack::FrameStack() = default;
FrameStack::~FrameStack() = default;

void FrameStack::Add(const PackedDib& frame)
{
    PackedDib work = frame.BitCount() == 24 ? frame : ExpandDibTo24(frame);
    if (m_matcher) {
        Progress unwatched;
        const PackedDib& first = m_matcher->Reference();
        DibResize(work, {first.Width(), first.Height()}, ResizeMethod::Automatic, unwatched);
        if (!dulex_matcher(work, *m_matcher)) return;
    } else {
        m_matcher = std::make_unique<FrameMatcher>(work);
        m_sums.resize(size_t(work.Width()) * 3 * work.Height());
    }
    ForEachBand(work.Height(), work.Stride(), [&, count = 3 * work.Width()](int64_t first, int64_t last) {
        for (int y = int(first); y < last; ++y) {
            uint32_t* sums = &m_sums[size_t(y) * count];
            std::transform(sums, sums + count, work.Row(y), sums, std::plus());
        }
    });
    ++m_count;
}

PackedDib FrameStack::CreateResultImage() const
{
    PackedDib result(m_matcher->Reference().Width(), m_matcher->Reference().Height(), 24);
    const auto rows = EditRows<uint8_t>(result);
    const uint32_t* sum = m_sums.data();
    for (int y = 0; y < result.Height(); ++y)
        std::generate_n(rows[y], 3 * result.Width(), [&] { return uint8_t(*sum++ / m_count); });
    return result;
}

PackedDib StackVideo(const QString& path, Progress& progress)
{
    VideoFile video = OpenVideo(path);
    const int64_t frames = video.Duration() / std::max<int64_t>(1, video.FrameTime());
    const double expected = frames > 0 ? double(frames) : kAssumedFrames;
    FrameStack stack;
    for (double done = 0; const auto frame = video.Next();) {
        progress.ThrowIfCancelled();
        stack.Add(frame->image);
        progress.Report(std::min(++done, expected), expected);
    }
    if (stack.Count() < 2) throw Failure("ids_stackingfail");
    return stack.CreateResultImage();
}

void RegisterImageStacking(CommandTable& table)
{
    table.Add(Command{.id = {CommandOwner::MainFrame, 30253},
                      .text = "ids_menustacking",
                      .menu = "process",
                      .order = 130,
                      .run = OnImageStacking});
}
