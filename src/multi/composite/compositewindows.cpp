/*
 * Keeps the windows of a composite together and locked. A layer on the view is the only record
 * that it belongs, so there is no list to keep in step; the result's view is remembered besides.
 * Show opens the result window once and then replaces its picture, while Export opens a new window
 * each time. Unmarking the result forgets it, and the next Show starts another window.
 */
#include "multi/composite/compositewindows.h"

#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "view/imagelist.h"
#include "view/save/save.h"
#include "view/stillimage.h"
#include "widgets/messages.h"

namespace {

// Draws nothing and works only through its answers. Asking MayClose shows a message, so a view has
// to be unmarked before the program itself closes it.
class CompositeMark : public ViewLayer {
public:
    explicit CompositeMark(CScopeView& view) : ViewLayer(LayerOrder::Indicators), m_view(view) {}
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    bool MayEdit() const override { return false; }
    bool MayClose() override
    {
        ShowMessage(m_view.window(), glossan_string("ids_filelock", {NameOf(m_view)}));
        return false;
    }

private:
    CScopeView& m_view;
};

} // namespace

bool BelongsToComposite(const CScopeView& view)
{
    return view.FindLayer<CompositeMark>();
}

void CompositeWindows::Mark(CScopeView& view)
{
    // Marking a view twice leaves one layer, so a single Unmark is enough.
    if (!BelongsToComposite(view)) view.AddLayer<CompositeMark>(view);
    m_shell.UpdateCommandUi();
}

void CompositeWindows::Unmark(CScopeView& view)
{
    if (auto* mark = view.FindLayer<CompositeMark>()) view.RemoveLayer(mark);
    if (&view != m_resultView) return;
    // Its history still begins with the first composite; undoing a later edit must lead to the last one.
    StillImage& still = *view.Still();
    // Read before Load, because the loaded image starts afresh and unsaved work must still count
    // as such.
    const bool modified = still.IsModified();
    still.Load(still.Image(), still.Info());
    if (modified) still.MarkUnsaved();
    m_resultView.clear();
}

void CompositeWindows::UnmarkAll()
{
    for (CScopeView* view : m_shell.OpenViewList())
        Unmark(*view);
    m_shell.UpdateCommandUi();
}

CScopeView* CompositeWindows::Open(const CompositeResult& result, const QString& title)
{
    // Null also when no video window is current; the new window is then activated as usual.
    CVideoFrame* video = result.keepVideoFocus ? CurrentVideoFrame(m_shell) : nullptr;
    NewImage image{.image = result.image, .title = title, .scale = result.pixelScale.scale, .activate = !video};
    image.info.storedBits = result.storedBits;
    image.info.capture.sensorRatio = result.pixelScale.sensorRatio;
    CScopeView* view = m_shell.OpenImageWindow(std::move(image));
    Mark(*view);
    if (video)
        m_shell.Activate(video);
    else
        m_dialog.activateWindow(); // the new window has taken the keyboard from it
    return view;
}

void CompositeWindows::Show(const CompositeResult& result)
{
    if (!m_resultView) {
        m_resultView = Open(result, glossan_string("ids_comp"));
        return;
    }
    StillImage& still = *m_resultView->Still();
    // The sensor ratio belongs to the image's info, which Show doesn't take, so a changed ratio
    // goes in through Load.
    if (ImageInfo info = still.Info(); info.capture.sensorRatio != result.pixelScale.sensorRatio) {
        info.capture.sensorRatio = result.pixelScale.sensorRatio;
        still.Load(result.image, std::move(info));
    } else {
        still.Show(result.image);
    }
    still.SetCalibrationScale(result.pixelScale.scale);
    // Each new sum makes the result unsaved again, even if the one before was saved.
    if (!still.IsModified()) still.MarkUnsaved();
}

void CompositeWindows::Export(const CompositeResult& result)
{
    Open(result, {});
    if (!m_resultView || result.keepVideoFocus) return;
    m_shell.Activate(m_shell.WindowOf(m_resultView)); // which the dialog goes on to change
    m_dialog.activateWindow();
}

// The mark would refuse the closing, so it goes first. For the result this also clears
// m_resultView, while the reference to the view itself stays good.
void CompositeWindows::Close(CScopeView& view)
{
    Unmark(view);
    if (ChildWindow* window = m_shell.WindowOf(&view)) m_shell.CloseWindow(window);
}

void CompositeWindows::CloseResult()
{
    if (m_resultView) Close(*m_resultView);
}

void CompositeWindows::QuickSaveAll(bool close)
{
    // Saving and closing are separate passes, and the pointers turn null if a view is destroyed in
    // between.
    QList<QPointer<CScopeView>> saved;
    for (CScopeView* view : m_shell.OpenViewList())
        if (BelongsToComposite(*view) && QuickSave(m_shell, *view)) saved << view;
    if (!close) return;
    for (const QPointer<CScopeView>& view : std::as_const(saved)) {
        if (!view) continue;
        view->Still()->MarkSaved(); // a live result has moved on meanwhile
        Close(*view);
    }
}
