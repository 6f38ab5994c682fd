/*
 * Captures the channels of a composite one by one from running video. OnLiveFrame hands each
 * fitting frame to the worker and tints the video in the colour of the waiting channel;
 * OnAddChannel takes the worker's frame as that channel's image and moves on. Composing is asked
 * of the worker, and its results come back through the job queue to OnCompositeDone. The waiting
 * channel isn't stored but found anew by NextChannel, so code that changes channels must call
 * FollowNextChannel or SelectNextCaptureChannel to bring m_captureColor up to date.
 */
#include "multi/composite/livecomposite.h"

#include "capture/live/exposuretime.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "multi/composite/listctrlex.h"
#include "multi/composite/optionsdlg.h"
#include "multi/composite/selectcolordlg.h"
#include "multi/composite/videotap.h"
#include "platform/glossan/glossan.h"
#include "view/clipboard.h"
#include "view/scopeview.h"

#include <QApplication>
#include <QDrag>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kApplyRecordedExposure{"ColorComposite", "expo", true};

bool IsCaptured(const CompositeChannel& channel)
{
    return !channel.image.IsNull();
}

// Whether the camera tells its exposure and gain. Plain USB cameras don't.
bool CheckSourceMode(const LiveCamera& camera)
{
    return camera.Model().type != CameraDeviceType::Uvc && camera.Model().type != CameraDeviceType::UvcWithoutBalance;
}

ExposureRecord ReadExposure(const LiveCamera& camera)
{
    using enum CameraOptionCode;
    // Under automatic exposure only the mode is recorded. A camera without a range for time or
    // gain gives an empty record, so that no half-known setting is applied later.
    if (camera.Get(AutoExposure)) return {.autoExposure = true};
    if (!camera.Range(ExposureTime) || !camera.Range(Gain)) return {};
    // The option can be larger than an int, so the time is cut off at INT32_MAX.
    return {.exposure = int(std::min<OptionValue>(camera.Get(ExposureTime), INT32_MAX)), .gain = int(camera.Get(Gain))};
}

} // namespace

CDialogColorComposite* LiveCompositeDlg::OpenLive(Shell& shell, CScopeView& view, LiveCamera& camera)
{
    // The camera's geometry gives the size of a live view; for other kinds the size of the current
    // source counts.
    const bool isCamera = view.Kind() == ViewKind::Live;
    return new LiveCompositeDlg(shell, view, camera,
                                isCamera ? camera.Geometry().GetLiveImageSize() : view.Source().Size());
}

LiveCompositeDlg::LiveCompositeDlg(Shell& shell, CScopeView& view, LiveCamera& camera, QSize size)
    : CDialogColorComposite(shell, Mode::Live, {.size = size}), m_view(&view), m_camera(camera),
      m_cameraReportsExposure(view.Kind() == ViewKind::Live && CheckSourceMode(camera)), m_size(size)
{
    // The worker only posts a job, and the dialog may be closed or deleted before that runs. The
    // QPointer must be tested first, because IsOpen already uses this.
    m_worker.emplace([&jobs = shell.GetServices().jobs, dialog = QPointer<QDialog>(this), this] {
        jobs.Post([dialog, this] {
            if (dialog && IsOpen()) Guarded([this] { OnCompositeDone(); });
        });
    });
    // The worker has to exist before the tap, since OnLiveFrame uses it with the first fitting
    // frame.
    m_tap = AddVideoTap(view, camera, [this](CameraFrame& frame) { OnLiveFrame(frame); });
    if (view.Kind() == ViewKind::Live) {
        connect(&camera, &LiveCamera::Closed, this, &QDialog::reject);
        connect(&camera, &LiveCamera::GeometryChanged, this, &LiveCompositeDlg::CompareGeometry);
    }

    m_add->setToolTip(u"Capture the channel that waits (F8)"_s);
    m_dye->setToolTip(u"Choose the dye of the next channel"_s);
    m_list->setDragEnabled(true);
    connect(m_list, &CListCtrlEx::DragStarted, this, [this](int channel) { Guarded([&] { DragChannel(channel); }); });
    qApp->installEventFilter(this);
    Start();
    m_dye->setFocus();
}

void LiveCompositeDlg::OnClosing()
{
    // The filter sits on the whole application, so it must go when the dialog closes, not just
    // when it is deleted.
    qApp->removeEventFilter(this);
    // The reverse of the constructor: the tap goes first, as a frame that still came through it
    // would need the worker.
    m_tap.reset();
    m_worker.reset();
    if (m_view) RefreshVideoTaps(*m_view);
}

// F8 captures, whichever window has the focus.
bool LiveCompositeDlg::eventFilter(QObject* watched, QEvent* event)
{
    // ShortcutOverride comes before the key press. Accepting it keeps Qt from using F8 as a
    // shortcut, so that it arrives as a KeyPress, which does the capture.
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    auto* key = isKey ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key || key->key() != Qt::Key_F8 || !IsOpen()) return CDialogColorComposite::eventFilter(watched, event);
    key->accept();
    // A key that is held down captures once; its repeats are swallowed without effect.
    if (key->type() == QEvent::KeyPress && !key->isAutoRepeat()) Guarded([this] { OnAddChannel(); });
    return true;
}

void LiveCompositeDlg::OnLiveFrame(CameraFrame& frame)
{
    PackedDib& image = frame.image;
    // Only frames of the composite's size with a sample maximum of 255 are taken. For others
    // m_frameFits goes false, and OnAddChannel then refuses to capture.
    if (!m_geometryFits || QSize(image.Width(), image.Height()) != m_size || ColorMax(image) != 255) {
        m_frameFits = false;
        return;
    }
    // Read once, so that the worker and the tint go by the same channel.
    const QRgb color = m_captureColor;
    // The worker gets the frame before it is tinted: the colour is for the video, while the
    // channel's image is coloured by its dye when composed. Images with a palette are expanded to
    // 24 bits first.
    m_worker->SetLiveFrame(IsCompositeSourceImage(image) ? image : ExpandDibTo24(image), color != kNoChannelWaits);
    m_frameFits = true;
    if (color != kNoChannelWaits) TintFrame(frame, color);
}

// A flip, a turn or another region of the same size would lay the next channel beside those that are captured.
void LiveCompositeDlg::CompareGeometry()
{
    if (!m_view || m_view->Kind() != ViewKind::Live) return;
    // As long as nothing is captured, the reference follows the camera. From the first capture it
    // stays fixed: after a flip nothing fits until the camera is flipped back or the captured
    // images are deleted.
    if (std::ranges::none_of(m_composition.channels, IsCaptured)) m_geometry = m_camera.Geometry();
    m_geometryFits = m_camera.Geometry() == m_geometry;
}

void LiveCompositeDlg::RequestRecompose()
{
    m_worker->RequestRecompose(m_composition);
}

void LiveCompositeDlg::BestFitAll()
{
    // The second argument also asks for levels, which come back in bestFit of the result.
    m_worker->RequestRecompose(m_composition, true);
}

void LiveCompositeDlg::OnCompositeDone()
{
    std::optional<CompositeWorkerThread::Done> done = m_worker->Take();
    // A job may find nothing to fetch, which isn't an error.
    if (!done) return;
    if (done->bestFit) {
        // The levels must be in the composition before OnChannelsChanged, which works from it.
        m_composition.global.levels = *done->bestFit;
        OnChannelsChanged();
    }
    // Frames of another size aren't in the sum.
    if (m_view && m_view->Source().Size() == m_size) m_livePixelScale = PixelScaleOf(m_view->Source());
    // If the view is gone or has another size by now, the last scale that belonged to a fitting
    // frame is used.
    SendResult(std::move(done->image), m_livePixelScale);
}

CompositeResult LiveCompositeDlg::ResultOf(PackedDib image, const PixelScale& pixelScale) const
{
    return {.image = std::move(image),
            .pixelScale = pixelScale,
            .keepVideoFocus = IsOn(m_shell.GetServices(), CompositeOption::Focus)};
}

std::optional<size_t> LiveCompositeDlg::NextChannel() const
{
    const bool skip = IsOn(m_shell.GetServices(), CompositeOption::Skip);
    const auto& channels = m_composition.channels;
    // The first channel without an image. If channel 0 is captured, 1 is disabled and 2 is empty,
    // Skip gives 2 and otherwise 1 is next. Nothing is returned when all are captured or there are
    // none.
    const auto next = std::ranges::find_if(
        channels, [skip](const CompositeChannel& channel) { return !channel.image && (channel.enabled || !skip); });
    return next == channels.end() ? std::nullopt : std::optional(size_t(next - channels.begin()));
}

// The video takes the colour of the channel that waits.
void LiveCompositeDlg::FollowNextChannel()
{
    const std::optional<size_t> next = NextChannel();
    m_captureColor = next ? m_composition.channels[*next].color : kNoChannelWaits;
    // Must follow the change of m_captureColor, so that the refreshed video shows the new colour.
    if (m_view) RefreshVideoTaps(*m_view);
}

// And the camera takes its exposure, if that is known.
void LiveCompositeDlg::SelectNextCaptureChannel()
{
    FollowNextChannel();
    const std::optional<size_t> next = NextChannel();
    // The colour has been updated already; these conditions concern only the camera, which keeps
    // its setting if one of them fails.
    if (!next || !m_cameraReportsExposure || !m_shell.GetServices().profile.Get(kApplyRecordedExposure)) return;
    const ExposureRecord& record = m_composition.channels[*next].record;
    if (record.IsConsistent()) m_camera.SetManualExposure(record.exposure, record.gain, record.autoExposure);
}

QString LiveCompositeDlg::ChannelText(const CompositeChannel& channel) const
{
    if (channel.image) return glossan_string("ids_yes");
    // The index comes from the address, so the argument must be an element of
    // m_composition.channels and not a copy. When no channel waits, the empty optional equals no
    // index.
    return NextChannel() == size_t(&channel - m_composition.channels.data()) ? u"*"_s : QString();
}

void LiveCompositeDlg::UpdateControls()
{
    // Deleting the last captured image lets the reference follow the camera again, so the
    // comparison is repeated whenever the channels change.
    CompareGeometry();
    m_add->setEnabled(NextChannel().has_value());
    CDialogColorComposite::UpdateControls();
}

void LiveCompositeDlg::OnDye()
{
    // With no channel waiting, the dialog starts from the defaults of a new channel.
    CompositeChannel offered;
    if (const auto next = NextChannel()) offered = m_composition.channels[*next];
    // The background can be chosen if the offered channel is the background itself or there is
    // none yet.
    CDialogAddImage dialog(this, m_dyeFiles, {offered.color, offered.dyeName}, offered.background,
                           offered.background || !m_composition.HasBackground());
    if (dialog.exec() != QDialog::Accepted || !IsOpen()) return;
    const auto next = NextChannel(); // F8 works meanwhile
    // If F8 has captured channel 1 in the meantime, the choice goes to channel 2, or to a new one
    // at the end if none waits.
    CompositeChannel& channel = next ? m_composition.channels[*next] : m_composition.channels.emplace_back();
    channel.SetDye(dialog.Choice().color, dialog.Choice().name, dialog.IsBackground());
    FollowNextChannel();
    OnChannelsChanged();
}

void LiveCompositeDlg::OnAddChannel()
{
    const std::optional<size_t> next = NextChannel();
    if (!next) return;
    // Both failures come before the channel is touched, so it goes on waiting and the capture can
    // be repeated.
    if (!m_geometryFits) throw Failure("ids_compmoved");
    if (!m_frameFits)
        throw Failure("ids_compnoframe", {QString::number(m_size.width()), QString::number(m_size.height())});
    CompositeChannel& channel = m_composition.channels[*next];
    channel.image = m_worker->LiveFrame();
    channel.pixelScale = m_view ? PixelScaleOf(m_view->Source()) : PixelScale();
    // The exposure must be read before SelectNextCaptureChannel, which may set the camera for the
    // next channel.
    if (m_cameraReportsExposure) channel.record = ReadExposure(m_camera);
    SelectNextCaptureChannel();
    OnChannelsChanged();
    // The reference points into the vector, so nothing between the capture and this line may add
    // or remove channels.
    if (IsOn(m_shell.GetServices(), CompositeOption::Export)) ExportChannel(channel);
}

void LiveCompositeDlg::OnToggled()
{
    // Without Skip a disabled channel is captured all the same, so a toggle doesn't change which
    // one is next.
    if (IsOn(m_shell.GetServices(), CompositeOption::Skip)) SelectNextCaptureChannel();
}

void LiveCompositeDlg::FillItemMenu(QMenu& menu)
{
    auto& channels = m_composition.channels;
    const bool anyCaptured = std::ranges::any_of(channels, IsCaptured);
    const bool oneCaptured = HasOneSelected() && IsCaptured(*GetSelectedChannel());

    QMenu& deletions = *menu.addMenu(u"&Delete"_s);
    const auto addDeletion = [&](const QString& text, bool enabled, std::function<void()> remove) {
        // The next channel is chosen between the deletion and the update of the list, since a
        // deletion can make an earlier channel wait again.
        AddItem(deletions, text, enabled, [this, remove] {
            remove();
            SelectNextCaptureChannel();
            OnChannelsChanged();
        });
    };
    addDeletion(u"I&tem"_s, HasOneSelected(),
                [this, &channels] { channels.erase(channels.begin() + m_list->SelectedChannels().front()); });
    // The dye and the exposure record stay, so the channel can be captured again under the same
    // conditions.
    addDeletion(u"&Image"_s, oneCaptured, [this] { GetSelectedChannel()->image = {}; });
    addDeletion(u"A&ll Items"_s, !channels.empty(), [&channels] { channels.clear(); });
    addDeletion(u"&All Images"_s, anyCaptured, [&channels] {
        for (CompositeChannel& channel : channels)
            channel.image = {};
    });

    AddItem(menu, u"E&xport"_s, oneCaptured, [this] { ExportChannel(*GetSelectedChannel()); });
    AddItem(menu, u"&Quick Save..."_s, anyCaptured,
            [this] { m_windows.QuickSaveAll(IsOn(m_shell.GetServices(), CompositeOption::Close)); });
    AddItem(menu, u"&Options..."_s, true, [this] {
        if (CDialogCompositeOption(this, m_shell.GetServices()).exec() != QDialog::Accepted || !IsOpen()) return;
        // Skip may have changed, and with it the next channel. Only the colour follows; the camera
        // keeps its exposure.
        FollowNextChannel();
        FillChannelLists();
        UpdateControls();
    });
}

void LiveCompositeDlg::FillPresetItems(QMenu& menu)
{
    if (m_cameraReportsExposure) {
        Profile& profile = m_shell.GetServices().profile;
        // The choice is stored at once but reaches the camera only when SelectNextCaptureChannel
        // runs again.
        QAction* apply = menu.addAction(glossan_menutext(u"&Exposure && Gain"_s), this,
                                        [&profile](bool checked) { profile.Set(kApplyRecordedExposure, checked); });
        apply->setCheckable(true);
        apply->setChecked(profile.Get(kApplyRecordedExposure));
        menu.addSeparator();
    }
    CDialogColorComposite::FillPresetItems(menu);
}

// The exposure of a channel is known only once it is captured.
bool LiveCompositeDlg::CanSavePreset() const
{
    const auto waits = [](const CompositeChannel& channel) { return channel.IsComposed() && !channel.image; };
    // Only channels that take part in the composite must be captured, and only when the camera
    // reports its exposure.
    return CDialogColorComposite::CanSavePreset() &&
           !(m_cameraReportsExposure && std::ranges::any_of(m_composition.channels, waits));
}

// The next specimen: the windows of the last one are let go.
void LiveCompositeDlg::LoadPreset(const CompositePreset& preset)
{
    m_windows.UnmarkAll();
    // The old channels go with their images, and as many empty ones as the preset has are there
    // before the base class loads it. So a preset of any length fits.
    m_composition.channels.assign(preset.channels.size(), {});
    CDialogColorComposite::LoadPreset(preset);
    // Comes last, when the dyes and exposures of the preset are in the channels.
    SelectNextCaptureChannel();
}

void LiveCompositeDlg::DragChannel(int channel)
{
    const CompositeChannel& dragged = m_composition.channels[size_t(channel)];
    if (!dragged.image) return;
    auto* drag = new QDrag(m_list);
    // What is dragged is the channel's own image in 24 bits with its scale, not the composite.
    drag->setMimeData(MimeOfImage({.image = ExpandDibTo24(dragged.image), .scale = dragged.pixelScale.scale}));
    drag->exec(Qt::CopyAction);
}
