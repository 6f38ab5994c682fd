#include "view/frames/serframe.h"

#include "base/capturetime.h"
#include "files/formats/ser.h"
#include "platform/glossan/glossan.h"
#include "view/stillimage.h"
#include "widgets/numedit.h"

#include <QLineEdit>
#include <QSignalBlocker>

namespace {

constexpr double kUsualRate = 25; // frames a second, where the file doesn't tell or nothing would seem to move

using TimedFrame = std::pair<PackedDib, QDateTime>; // and when it was taken

QString CaptureTimeText(const QDateTime& time)
{
    return time.isValid() ? CaptureTimeOf(time) : QString();
}

ImageInfo InfoOf(const SerHeader& header)
{
    ImageInfo info;
    info.capture = CaptureOfSer(header);
    if (header.depth == 16) info.storedBits = 16; // though the frames may be shown with fewer
    return info;
}

} // namespace

OpenedSequence::OpenedSequence(const QString& path)
    : path(path), reader(std::make_shared<SerReader>(path)), first(reader->ReadFrameForDisplay(0))
{
}

CSerFrame::CSerFrame(Shell& shell, const OpenedSequence& sequence, QWidget* parent)
    : CPlayerFrame(WindowKind::Ser, shell, new CScopeView(ViewKind::Ser, std::make_unique<StillImage>()), parent),
      m_reader(sequence.reader)
{
    View()->Still()->Load(sequence.first, InfoOf(m_reader->Header()));
    View()->Still()->SetPath(sequence.path);
    AddBar(FrameCount() - 1, MakeNumber());
    m_rate = m_reader->Header().frameRate >= 1 ? m_reader->Header().frameRate : kUsualRate;
    m_clock.setInterval(std::max(16, int(1000 / m_rate))); // a fast recording leaves frames out
    m_clock.setTimerType(Qt::PreciseTimer);
    connect(&m_clock, &QTimer::timeout, this, &CSerFrame::OnClock);
}

int CSerFrame::FrameCount() const
{
    return m_reader->Header().frameCount;
}

QWidget* CSerFrame::MakeNumber()
{
    m_number = new CNumEdit(1, FrameCount());
    m_number->SetSuffix(QStringLiteral(" / %1").arg(FrameCount()));
    m_number->setToolTip(glossan_string("ids_frame"));
    const auto show = [this] { ShowFrame(m_number->GetInt() - 1); };
    connect(m_number, &CNumEdit::TextEdited, this, [this] { Play(false); }); // it would write over the number
    connect(m_number, &CNumEdit::Stepped, this, show);
    connect(m_number, &CNumEdit::editingFinished, this, show);
    connect(m_number->findChild<QLineEdit*>(), &QLineEdit::returnPressed, this,
            [this] { View()->setFocus(); }); // for the keys of the picture
    return m_number;
}

void CSerFrame::Play(bool on)
{
    if (on == IsPlaying()) return;
    if (on) ShowFrame(m_requested + 1 == FrameCount() ? 0 : m_requested);
    if (on)
        m_clock.start();
    else
        m_clock.stop();
    UpdateFreezeButton();
}

void CSerFrame::ShowFrame(int index)
{
    RequestFrame(index);
    m_playedFrom = m_requested;
    m_playing.start();
}

void CSerFrame::OnClock()
{
    RequestFrame(m_playedFrom + int(double(m_playing.elapsed()) * m_rate / 1000));
    if (m_requested + 1 < FrameCount()) return;
    Play(false);
    if (Loops()) Play(true);
}

void CSerFrame::RequestFrame(int index)
{
    const int before = std::exchange(m_requested, std::clamp(index, 0, FrameCount() - 1));
    UpdatePlaybackSlider(m_requested);
    m_number->SetValue(m_requested + 1);
    Read();
    if (m_requested != before) emit StateChanged();
}

void CSerFrame::Read()
{
    if (m_reading || m_requested == m_shown) return;
    m_reading = true;
    const int index = m_requested;
    const auto read = [reader = m_reader, index](Progress&) {
        return TimedFrame(reader->ReadFrameForDisplay(index), reader->TimeOf(index));
    };
    GetShell().GetServices().jobs.Run(this, Leavable(read), [this, index](JobResult<TimedFrame> frame) {
        m_reading = false;
        m_shown = index; // also when it can't be read, or it would be tried forever
        Guarded([&] {
            try {
                const auto [image, time] = frame.Take();
                View()->Still()->ShowFrame(image, CaptureTimeText(time));
            } catch (...) {
                Play(false); // one message is enough
                throw;
            }
        });
        Read();
    });
}
