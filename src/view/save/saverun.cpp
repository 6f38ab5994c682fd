#include "view/save/saverun.h"

#include "base/audit.h"
#include "files/formats/imagefile.h"
#include "files/formats/metadatastore.h"
#include "files/formats/savetypes.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"

#include <QFileInfo>
#include <cmath>

namespace {

class SavingLayer : public ViewLayer {
public:
    SavingLayer() : ViewLayer(LayerOrder::Grid) {}
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    bool MayClose() override { return false; }
};

// Keeps a window open.
class SavingLock {
public:
    explicit SavingLock(CScopeView& view) : m_view(view), m_layer(view.AddLayer<SavingLayer>()) {}
    ~SavingLock() { m_view.RemoveLayer(m_layer); }
    SavingLock(const SavingLock&) = delete;

private:
    CScopeView& m_view;
    ViewLayer* m_layer;
};

// The selection in a picture of another size than the one on which it was drawn.
QRect Scaled(const QRect& part, QSize from, QSize to)
{
    const auto x = [&](int value) { return int(int64_t(value) * to.width() / from.width()); };
    const auto y = [&](int value) { return int(int64_t(value) * to.height() / from.height()); };
    const QPoint corner(x(part.x()), y(part.y()));
    return {corner, QSize(std::max(1, x(part.x() + part.width()) - corner.x()),
                          std::max(1, y(part.y() + part.height()) - corner.y()))};
}

// What is kept of a picture of the camera: all of it, or what is selected.
QRect KeptPart(const CScopeView& view, const PackedDib& image)
{
    const QSize size(image.Width(), image.Height());
    const auto part = view.SelectedPixels();
    return part ? Scaled(*part, view.Source().Size(), size) : QRect(QPoint(), size);
}

PackedDib FinishCapture(const Profile& profile, const CScopeView& view, const PackedDib& image, bool monochrome)
{
    PackedDib picture = image;
    if (monochrome && profile.Get(ViewSettings::kCaptureMono)) DibToGray(picture);
    picture = view.BurnMeasurements(picture);
    if (view.SelectedPixels()) picture = DibCopyRect(picture, KeptPart(view, image));
    constexpr double kInch = 0.0254;
    if (const int dpi = profile.Get(ViewSettings::kCaptureDpi); dpi > 0) {
        const int density = int(std::lround(dpi / kInch));
        picture.SetResolution(density, density);
    }
    return picture;
}

} // namespace

StillImage* DocumentOf(const CScopeView& view)
{
    return view.Kind() == ViewKind::Ser ? nullptr : view.Still();
}

Picture::Picture(const CScopeView& view) : scale(view.Source().Scale())
{
    if (const StillImage* still = view.Still()) {
        image = still->Image();
        info = still->Info();
        version = still->CurrentVersion();
    } else {
        image = view.Source().Copy(&info.capture);
        info.hasCapture = true;
    }
    view.AddLayerInfo(info);
    if (image.IsNull()) throw Failure("ids_noimage");
}

Picture::Picture(PackedDib picture, const CaptureInfo& capture, double pixelsPerMetre)
    : image(std::move(picture)), info{.capture = capture, .hasCapture = true}, scale(pixelsPerMetre)
{
    if (image.IsNull()) throw Failure("ids_noimage");
}

void TakePicture(const Profile& profile, const CScopeView& view, const std::function<void(const Picture&)>& keep)
{
    if (view.Kind() != ViewKind::Live) return keep(Picture(view));
    const auto finish = [&profile, &view, keep](const PackedDib& image, const CaptureInfo& capture) {
        const bool asItIs = capture.raw || image.IsNull();
        const double enlarged = double(image.Width()) / std::max(1, view.Source().Size().width());
        Picture picture(asItIs ? image : FinishCapture(profile, view, image, capture.monochrome), capture,
                        view.Source().Scale() * enlarged);
        const QPoint corner = KeptPart(view, image).topLeft();
        if (!asItIs) view.AddLayerInfo(picture.info, QTransform(enlarged, 0, 0, enlarged, -corner.x(), -corner.y()));
        keep(picture);
    };
    if (view.Source().TakeStill(finish)) return;
    CaptureInfo capture;
    const PackedDib shown = view.Source().Copy(&capture);
    finish(shown, capture);
}

SaveRun::SaveRun(Shell& shell, int count)
    : m_shell(shell), m_count(count), m_dialog(shell.Window(), glossan_string("ids_saving"))
{
}

void SaveRun::SaveImageToPath(CScopeView& view, const Picture& picture, const SavePlace& place)
{
    const SavingLock lock(view);
    Services& services = m_shell.GetServices();
    m_dialog.Run(services.jobs, [picture, place, metadata = CMetadataStore(services)](Progress& progress) {
        SaveImageFile(place.path, picture.image, picture.info, place.options, &progress, &metadata);
    });
    if (StillImage* document = DocumentOf(view)) {
        document->ClearReadLosses();
        document->SetPath(place.path);
        document->MarkSaved(picture.version);
    } else if (view.Kind() == ViewKind::Live) {
        WriteAuditLog("ids_snap", place.path);
    }
    if (OpenableExtensions(true).contains(QFileInfo(place.path).suffix(), Qt::CaseInsensitive))
        m_shell.AddRecentFile(place.path);
    if (m_count > 1) m_dialog.GetProgress().Report(++m_done, m_count);
}
