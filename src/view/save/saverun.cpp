#include "view/save/saverun.h"

#include "base/audit.h"
#include "files/formats/imagefile.h"
#include "files/formats/metadatastore.h"
#include "files/formats/naming.h"
#include "files/formats/savetypes.h"
#include "image/convert.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "view/gridlayer.h"
#include "view/keepopen.h"
#include "view/save/captureoptions.h"
#include "view/save/exportoptionsdlg.h"
#include "view/shell.h"
#include "view/videoview.h"

#include <QFileInfo>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace {

// The part of a camera's picture that is saved: the selection, or all of it.
QRect KeptPart(const CScopeView& view, const PackedDib& image, const ViewMap& map)
{
    const QRect whole(0, 0, image.Width(), image.Height());
    const auto selection = view.SelectedPixels();
    const QRect part = selection ? map.ToClient(QRectF(*selection)).toRect() & whole : QRect();
    return part.isEmpty() ? whole : part;
}

// Draws the grid lines into captures, if the user wants that.
PackedDib BurnGridLines(const PackedDib& image, const CScopeView& view, const ViewMap& map)
{
    const GridLayer* grid = view.FindLayer<GridLayer>();
    return grid && grid->HasSavedMarks() ? view.BurnMeasurements(image, {{LayerOrder::Grid}, {}, {}}, map) : image;
}

// Measurements stay out of deep pictures, whose values are data, and out of one for which the user cancels their
// dialog.
void BurnMarks(Profile& profile, ImageToSave& picture, const CScopeView& view, const ViewMap& map)
{
    PackedDib& image = picture.image;
    try {
        if (!IsDeep(image)) {
            const ExportOptions options = AskExportOptions(profile, view, image.Height());
            image = view.BurnMeasurements(image, options, map);
            picture.info.hasDrawnMeasurements = options.labelSize.has_value(); // other marks have no labels
            return;
        }
    } catch (const Cancelled&) { // the moment can't be captured again
    }
    image = BurnGridLines(image, view, map);
}

// Draws the view's marks into a picture of the camera or attaches them, and crops it to the selection.
void BurnCaptureOverlays(Profile& profile, ImageToSave& picture, const CScopeView& view, const ViewMap& map)
{
    const QRect part = KeptPart(view, picture.image, map);
    BurnMarks(profile, picture, view, map);
    if (view.SelectedPixels()) picture.image = DibCopyRect(picture.image, part);
    const QPointF origin = map.origin - part.topLeft();
    view.AddLayerInfo(picture.info, QTransform(map.scale, 0, 0, map.scale, origin.x(), origin.y()),
                      {picture.image.Width(), picture.image.Height()});
}

// Waits for the work without processing events, and abandons it when its disk does nothing for so long. While it only
// computes, its progress is unknown.
template <class Work> auto RunUnlessStuck(Work work, Progress& progress, std::chrono::milliseconds timeout)
{
    const std::jthread watch([&progress, timeout](const std::stop_token& stop) {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        std::condition_variable_any wake;
        constexpr int kLooks = 20;
        double before = -1;
        for (int looks = 0; looks < kLooks;) {
            if (wake.wait_for(lock, stop, timeout / kLooks, [&stop] { return stop.stop_requested(); })) return;
            const double done = progress.Fraction();
            looks = done < 0 || done != before ? 0 : looks + 1;
            before = done;
        }
        progress.Cancel();
    });
    return work(progress);
}

} // namespace

StillImage* DocumentOf(const CScopeView& view)
{
    return view.Kind() == ViewKind::Ser ? nullptr : view.Still();
}

ImageToSave::ImageToSave(const CScopeView& view) : scale(view.Source().Scale())
{
    if (const StillImage* still = view.Still()) {
        image = still->Image();
        info = still->Info();
        version = still->CurrentVersion();
    } else {
        image = view.Source().Copy(&info.capture);
    }
    view.AddLayerInfo(info);
    if (image.IsNull()) throw Failure("ids_noimage");
}

ImageToSave::ImageToSave(PackedDib picture, const CaptureInfo& capture, double pixelsPerMetre)
    : image(std::move(picture)), info{.capture = capture}, scale(pixelsPerMetre)
{
    if (image.IsNull()) throw Failure("ids_noimage");
}

void TakePicture(Shell& shell, const CScopeView& view, const std::function<void(const ImageToSave&)>& keep)
{
    if (!IsVideo(view)) return keep(ImageToSave(view));
    const auto finish = [&shell, &view, keep](const PackedDib& image, const CaptureInfo& capture, const ViewMap& map) {
        ImageToSave picture(image, capture, view.Source().Scale() * map.scale);
        // It is nowhere else until it has a file or a window: not while a dialog asks for its name, nor while a slow
        // disk takes it. In a program that is terminated then, it becomes a window, which is rescued.
        const auto open = [&] {
            shell.OpenImageWindow({.image = picture.image, .info = picture.info, .scale = picture.scale});
        };
        QObject unsaved;
        QObject::connect(&shell.Events(), &ShellEvents::RescueBegins, &unsaved, [&open] { Guarded(open); });

        Profile& profile = shell.GetServices().profile;
        if (capture.raw) {
            view.AddLayerInfo(picture.info, QTransform::fromScale(map.scale, map.scale));
        } else {
            picture.image = CaptureOptions::Read(profile).Apply(image, capture.monochrome);
            BurnCaptureOverlays(profile, picture, view, map);
        }
        keep(picture);
    };
    if (view.Source().TakeStill(finish)) return;
    CaptureInfo capture;
    const PackedDib shown = view.Source().Copy(&capture);
    finish(shown, capture, {});
}

SaveRun::SaveRun(Shell& shell, int count, std::optional<std::chrono::milliseconds> rescueTimeout)
    : m_shell(shell), m_count(count), m_rescueTimeout(rescueTimeout),
      m_dialog(shell.Window(), glossan_string("ids_saving"))
{
}

QString SaveRun::SaveImageToPath(CScopeView& view, const ImageToSave& picture, SavePlace place)
{
    const KeepOpen keepOpen(view);
    Services& services = m_shell.GetServices();
    place.options.tiffScale = CaptureOptions::Read(services.profile).ScaleToTell(picture.image, picture.scale);
    const auto save = Leavable([picture, place, metadata = CMetadataStore(services)](Progress& progress) {
        const auto write = [&](const QString& path) {
            progress.Report(-1, 1); // until it is compressed
            SaveImageFile(path, picture.image, picture.info, place.options, &progress, &metadata);
        };
        progress.Report(0, 1);
        QString path = place.findPath ? place.findPath() : place.path;
        if (place.isNew)
            path = WriteNewFile(path, write);
        else
            write(path);
        return std::pair(path, FileStamp::Of(path));
    }); // other pictures may have a better disk
    FileStamp file;
    std::tie(place.path, file) = m_rescueTimeout ? RunUnlessStuck(save, m_dialog.GetProgress(), *m_rescueTimeout)
                                                 : m_dialog.Run(services.jobs, save);
    if (StillImage* document = DocumentOf(view)) {
        document->ClearReadLosses();
        document->SetPath(place.path, file);
        document->MarkSaved(picture.version);
    }
    view.NotifyPictureSaved(picture.info, place.path);
    WriteFileAuditLog("ids_snap", place.path);
    if (OpenableExtensions(true).contains(QFileInfo(place.path).suffix(), Qt::CaseInsensitive))
        m_shell.AddRecentFile(place.path);
    if (m_count > 1) m_dialog.GetProgress().Report(++m_done, m_count);
    return place.path;
}
