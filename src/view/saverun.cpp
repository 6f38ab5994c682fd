#include "view/saverun.h"

#include "files/formats/imagefile.h"
#include "files/formats/metadatastore.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QCoreApplication>
#include <QEventLoop>

namespace {

class SavingLayer : public ViewLayer {
public:
    SavingLayer() : ViewLayer(LayerOrder::Grid) {}
    void Paint(QPainter&, const ViewMap&, bool) override {}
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

} // namespace

StillImage* DocumentOf(const CScopeView& view)
{
    return view.Kind() == ViewKind::Ser ? nullptr : view.Still();
}

Picture::Picture(const CScopeView& view)
{
    if (const StillImage* still = view.Still()) {
        image = still->Image();
        info = still->Info();
        version = still->CurrentVersion();
    } else {
        image = view.Source().Copy(&info.capture);
        info.hasCapture = true;
    }
    if (image.IsNull()) throw Failure("ids_noimage");
}

SaveRun::SaveRun(Shell& shell, int count)
    : m_shell(shell), m_count(count), m_dialog(shell.Window(), glossan_string("ids_saving"), m_progress)
{
}

void SaveRun::Write(CScopeView& view, const Picture& picture, const SavePlace& place)
{
    const SavingLock lock(view);
    WriteFile(picture, place);
    if (StillImage* document = DocumentOf(view)) {
        document->SetPath(place.path);
        document->MarkSaved(picture.version);
    }
    m_shell.AddRecentFile(place.path);
    if (m_count > 1) m_progress->Report(++m_done, m_count);
}

void SaveRun::WriteFile(const Picture& picture, const SavePlace& place)
{
    std::optional<JobResult<bool>> result;
    QObject receiver;
    m_shell.GetServices().jobs.Run(
        &receiver,
        [picture, place, progress = m_progress, metadata = CMetadataStore(m_shell.GetServices())](Progress&) {
            SaveImageFile(place.path, picture.image, picture.info, place.options, progress.get(), &metadata);
            return true;
        },
        [&](JobResult<bool> finished) { result = std::move(finished); });
    while (!result) {
        const auto input = m_dialog.isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents;
        QCoreApplication::processEvents(input | QEventLoop::WaitForMoreEvents);
    }
    result->Take();
}
