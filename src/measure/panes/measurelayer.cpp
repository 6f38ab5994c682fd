#include "measure/panes/measurelayer.h"

#include "measure/custom/meaobjtool.h"
#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"
#include "measure/panes/cursors.h"
#include "measure/panes/exportcommands.h"
#include "measure/panes/objectdialogs.h"
#include "platform/glossan/glossan.h"
#include "view/clipboard.h"
#include "view/save/saverun.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/videoview.h"
#include "widgets/messages.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>

namespace {

ToolMouse ToolMouseOf(const LayerMouse& mouse)
{
    return {mouse.image, mouse.modifiers};
}

// In a saved picture labels are as large for its height as the user wants them, so that they can be read in print.
QFont SavedLabelFont(const MeasureSettings& settings, const Profile& profile, double height,
                     const ExportOptions& options)
{
    constexpr double kPixelsPerPoint = 96.0 / 72;
    constexpr int kSmallest = 8;
    const ExportOptions stored = StoredExportOptions(profile, int(height));
    QFont font = LabelFont(settings, kPixelsPerPoint);
    font.setPixelSize(std::max(kSmallest, qRound(options.labelSize.value_or(*stored.labelSize) * kPixelsPerPoint)));
    font.setWeight(options.labelWeight.value_or(*stored.labelWeight));
    return font;
}

// A page shows a picture some 15 cm wide, however many pixels it has. This is about 0.2 mm there.
int ThinnestPrintedLine(const QRectF& picture)
{
    constexpr int kLinesAcross = 700;
    return std::max(1, int(std::max(picture.width(), picture.height())) / kLinesAcross);
}

QByteArray ObjectsOnClipboard()
{
    const QMimeData* data = QApplication::clipboard()->mimeData();
    return data ? data->data(QLatin1String(kObjectsMimeType)) : QByteArray();
}

} // namespace

MeasureLayer::MeasureLayer(Shell& shell, CScopeView& view, Measuring& measuring)
    : LabelledLayer(LayerOrder::Measurements), m_shell(shell), m_view(view), m_measuring(measuring),
      m_doc(measuring.Settings())
{
    MakeTool();
    OnViewChanged();
    AttachPixels();
    Guarded([this] { LoadAttached(); });
    ShareScale();

    connect(&view.Source(), &ImageSource::Restarted, this, &MeasureLayer::DiscardObjects);
    connect(&shell.Events(), &ShellEvents::RescueBegins, this, &MeasureLayer::WriteLog); // it may never be deleted
    connect(&m_doc, &CMeasureDoc::Changed, this, &MeasureLayer::OnDocumentChanged);
    connect(&m_doc, &CMeasureDoc::Modified, this, [this] {
        if (StillImage* still = DocumentOf(m_view)) still->MarkInfoModified();
    });
    connect(&measuring.Tool(), &ToolMode::Changed, this, &MeasureLayer::MakeTool);
    connect(&measuring.Tool(), &ToolMode::Changed, this, [this] { m_shell.UpdateCommandUi(); });
    connect(&measuring.Definitions(), &CustomDefinitions::Changed, this, [this] {
        if (m_measuring.Tool().GetMeasureMode() == MeasureMode::CustomObject) MakeTool(); // it has a copy of its type
    });
    connect(&m_actionView, &ToolActionView::Interrupted, this, &MeasureLayer::Abort);
    connect(&measuring.GetCustomValues(), &CustomValues::Deferred, this, [this] {
        m_staticPicture = {};
        Repaint();
    });
    connect(&measuring, &Measuring::SettingsChanged, this, [this] {
        OnViewChanged(); // the labels may have another font
        OnSourceChanged(SourceChange::Calibration);
        m_doc.OnSettingsChanged();
        m_shell.UpdateCommandUi(); // there may be other own kinds of objects to draw
    });
}

MeasureLayer::~MeasureLayer()
{
    WriteLog();
    m_doc.disconnect(this); // the tool may still throw away what it draws
}

void MeasureLayer::WriteLog()
{
    if (!std::exchange(m_isLogged, true)) Guarded([this] { m_measuring.Log().WriteCsvLog(m_doc); });
}

// Measurements are written to the log before the window closes: if that fails, it stays open.
bool MeasureLayer::MayClose()
{
    return m_doc.GetObjectCount() == 0 || Guarded([this] {
               const CsvLog& log = m_measuring.Log();
               log.CheckWritable();
               AwaitScripts(m_shell.Window(), m_doc, m_measuring, [&] { log.LinesOf(m_doc); });
           });
}

void MeasureLayer::OnDocumentChanged(const MeasureChange& change)
{
    const bool isOfObjects = change.kind == MeasureChangeKind::Values || change.kind == MeasureChangeKind::Looks;
    const bool isMoving =
        isOfObjects && !change.objects.empty() &&
        std::ranges::all_of(change.objects, [this](auto* each) { return m_doc.IsBeingEdited(*each); });
    if (!isMoving) m_staticPicture = {};
    const bool decidesCommands =
        change.kind == MeasureChangeKind::Selection || change.kind == MeasureChangeKind::Current;
    if (decidesCommands) m_shell.UpdateCommandUi();
    if (!m_doc.HasUnfinishedObject()) m_actionView.Set(nullptr);
    Repaint();
}

bool MeasureLayer::IsOn() const
{
    return m_view.Mode() == MouseMode::Measure && m_view.HasImage();
}

void MeasureLayer::MakeTool()
{
    m_tool.reset(); // the old one lets go of its object first
    const ToolMode& mode = m_measuring.Tool();
    const bool isOwn = mode.GetMeasureMode() == MeasureMode::CustomObject;
    const auto* type = isOwn ? m_measuring.Definitions().Get().FindCustomObjectType(mode.CustomType()) : nullptr;
    MeasureHost& host = *this;
    m_tool = type ? std::make_unique<CMeaobjTool>(m_doc, host, *type) : ::MakeTool(mode.GetMeasureMode(), m_doc, host);
    UpdateToolActionView();
    Repaint();
}

void MeasureLayer::AfterToolEvent()
{
    if (m_tool->HasEnded()) m_measuring.Tool().ForgetCustomType();
    UpdateToolActionView();
}

void MeasureLayer::UpdateToolActionView()
{
    m_actionView.Set(m_doc.HasUnfinishedObject() ? &m_view : nullptr);
}

void MeasureLayer::MeasureCustom(const QByteArray& type)
{
    m_measuring.Tool().SetMeasureMode(MeasureMode::CustomObject, type);
    m_view.SetMode(MouseMode::Measure);
}

void MeasureLayer::Measure(MeasureMode mode)
{
    if (mode == MeasureMode::Select) m_doc.EnsureCurrentLayer();
    m_measuring.Tool().SetMeasureMode(mode);
    m_view.SetMode(MouseMode::Measure);
}

// ---- With the image

void MeasureLayer::LoadAttached()
{
    const StillImage* still = DocumentOf(m_view);
    if (!still || still->Info().measurementBlob.isEmpty()) return;
    try {
        if (ParseBlob(m_doc, still->Info().measurementBlob)) return;
    } catch (const Failure& failure) {
        m_isUnreadable = true;
        throw Failure("ids_measurementsdamaged", {still->Title()}, failure.Detail());
    }
    throw Failure("ids_errorfile"); // groups were lost; the objects are there
}

void MeasureLayer::Import(const QByteArray& blob)
{
    const bool isWhole = ParseBlob(m_doc, blob);
    ShareScale();
    if (StillImage* still = DocumentOf(m_view)) still->MarkInfoModified();
    if (!isWhole) throw Failure("ids_errorfile");
}

// The image and its measurements have the same scale: that which came with them, or else the image's own.
void MeasureLayer::ShareScale()
{
    StillImage* still = DocumentOf(m_view);
    const double scale = m_doc.Scene().scale;
    if (still && scale > 0 && scale != still->Scale()) {
        const bool wasSaved = !still->IsModified();
        still->SetCalibrationScale(scale);
        if (wasSaved) still->MarkSaved();
    }
    OnSourceChanged(SourceChange::Calibration);
}

QString MeasureLayer::CalibrationName(double scale) const
{
    const Calibration& calibration = m_measuring.GetCalibration();
    const StillImage* still = m_view.Still();
    const double inForce = calibration.GetCurrentCalibrationScale() / (still ? still->SensorRatio() : 1);
    return IsVideo(m_view) || qFuzzyCompare(inForce, scale) ? calibration.GetCurrentCalibrationName() : QString();
}

// The video goes on with another picture. What was drawn on the old one is written to the log, as when the window
// closes.
void MeasureLayer::DiscardObjects()
{
    Abort();
    Guarded([this] { m_measuring.Log().WriteCsvLog(m_doc); });
    m_doc.ClearLayers();
}

void MeasureLayer::OnSourceChanged(SourceChange change)
{
    if (change == SourceChange::Pixels || change == SourceChange::Size) AttachPixels();
    if (change != SourceChange::Calibration) return;
    const double scale = m_view.Source().Scale();
    const ObjectScene& scene = m_doc.Scene();
    const bool isNamed = scale == scene.scale && !scene.calibration.isEmpty(); // others may have the same scale
    if (IsVideo(m_view) || !isNamed) m_doc.SetCalibrationScale(scale, CalibrationName(scale));
}

void MeasureLayer::AttachPixels()
{
    if (const StillImage* still = m_view.Still())
        m_doc.AttachImage(still->Image());
    else
        m_doc.AttachFrame(m_view.Source().Size(), [&source = m_view.Source()] { return source.Copy(); });
}

// Of a video the user chooses what becomes of them in captures.
bool MeasureLayer::KeepsAs(CapturedMeasurements way) const
{
    const int chosen = m_shell.GetServices().profile.Get(ViewSettings::kCaptureWithMeasurement);
    return !IsVideo(m_view) || CapturedMeasurements(chosen) == way;
}

void MeasureLayer::AddInfo(ImageInfo& info, const QTransform& toPicture, QSize picture) const
{
    const bool isDrawn = m_doc.GetObjectCount() > 0;
    if (m_isUnreadable && !isDrawn) return;
    const bool all = !info.capture.raw && KeepsAs(CapturedMeasurements::Attached); // raw data get the scale alone
    const bool isEmpty = m_doc.Scene().scale <= 0 && (!all || m_doc.Layers().empty());
    info.measurementBlob =
        isEmpty ? QByteArray()
                : MakeMeasurementBlob(toPicture, picture, all ? BlobContent::All : BlobContent::Calibration);
    info.onlyScale = !all || !isDrawn;
}

QByteArray MeasureLayer::MakeMeasurementBlob(const QTransform& toPicture, QSize picture, BlobContent content) const
{
    const QByteArray blob = WriteBlob(m_doc, content);
    if (toPicture.isIdentity() && (picture.isEmpty() || picture == m_view.Source().Size())) return blob;
    CMeasureDoc copy(m_measuring.Settings());
    ParseBlob(copy, blob);
    copy.SetImageRect(QRect(QPoint(), picture));
    copy.OffsetObjects(toPicture);
    copy.SetCalibrationScale(m_doc.Scene().scale * toPicture.m11(), m_doc.Scene().calibration);
    return WriteBlob(copy, content);
}

// ---- On the screen and in saved pictures

void MeasureLayer::OnViewChanged()
{
    constexpr int kPointsPerInch = 72;
    m_staticPicture = {};
    m_doc.SetView(m_view.Map().scale, LabelFont(m_measuring.Settings(), double(m_view.logicalDpiY()) / kPointsPerInch));
}

bool MeasureLayer::HasSavedMarks() const
{
    return HasMeasurements() && KeepsAs(CapturedMeasurements::Drawn);
}

void MeasureLayer::DrawStatic(QPainter& painter, const ViewMap& map)
{
    const QWidget& client = *m_view.viewport();
    const double ratio = client.devicePixelRatioF();
    const QSize size = (QSizeF(client.size()) * ratio).toSize();
    std::vector<const Mobj*> moving = m_doc.Moving();
    if (m_staticPicture.size() != size || m_staticPicture.devicePixelRatio() != ratio || moving != m_moving) {
        m_moving = std::move(moving);
        m_staticPicture = QImage(size, QImage::Format_ARGB32_Premultiplied);
        m_staticPicture.setDevicePixelRatio(ratio);
        m_staticPicture.fill(Qt::transparent);
        QPainter canvas(&m_staticPicture);
        ShapePainter shapes(canvas, map.scale, map.origin, false);
        m_doc.Draw(shapes, map.ToImage(QRectF(client.rect())), CMeasureDoc::Part::Static);
    }
    painter.drawImage(0, 0, m_staticPicture);
}

void MeasureLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    std::optional<CustomValues::Deferring> deferring;
    if (!saved) deferring.emplace(m_measuring.GetCustomValues());
    const bool isWorking = !saved && (m_isPressed || m_doc.ToolObject());
    if (isWorking)
        DrawStatic(painter, map);
    else
        m_staticPicture = {};
    const QRectF all(painter.viewport());
    if (saved) { // in a copied area, labels aren't smaller than in the part of the image in which it was marked
        const double seen =
            std::min<double>(m_view.viewport()->height() / m_view.Map().scale, m_view.Source().Size().height());
        const double height = std::max(all.height(), seen * map.scale);
        painter.setFont(SavedLabelFont(m_measuring.Settings(), m_shell.GetServices().profile, height, *saved));
    } else {
        painter.setFont(m_doc.LabelFont());
    }
    ShapePainter shapes(painter, map.scale, map.origin, saved != nullptr,
                        saved && saved->isForPage ? ThinnestPrintedLine(all) : 1);
    m_doc.Draw(shapes, map.ToImage(saved ? all : QRectF(m_view.viewport()->rect())),
               isWorking ? CMeasureDoc::Part::Moving : CMeasureDoc::Part::All, saved && !saved->asSeen);
    if (!saved) m_tool->DrawRubberBand(shapes);
}

// ---- Mouse and keys

bool MeasureLayer::MousePress(const LayerMouse& mouse)
{
    const bool startsSelecting =
        m_view.Mode() == MouseMode::Pan && mouse.button == Qt::RightButton && m_doc.CurrentLayer();
    if (startsSelecting) {
        Measure(MeasureMode::Select);
        return true;
    }
    if (!IsOn()) return false;
    m_mouse = ToolMouseOf(mouse);
    if (mouse.button == Qt::LeftButton) {
        m_isPressed = true;
        m_tool->OnLButtonDown(m_mouse);
        AfterToolEvent();
        return true;
    }
    if (mouse.button != Qt::RightButton) return false;
    if (m_tool->OnRButtonDown(m_mouse)) {
        AfterToolEvent();
        return true;
    }
    const MeasureMode before = m_measuring.Tool().GetMeasureMode();
    m_measuring.Tool().Toggle();
    return m_measuring.Tool().GetMeasureMode() != before;
}

bool MeasureLayer::MouseMove(const LayerMouse& mouse)
{
    if (!IsOn()) return false;
    m_mouse = ToolMouseOf(mouse);
    const CustomValues::Deferring deferring(m_measuring.GetCustomValues()); // labels are laid out to be hit
    m_tool->OnMouseMove(m_mouse, mouse.buttons.testFlag(Qt::LeftButton));
    AfterToolEvent();
    return true;
}

bool MeasureLayer::MouseRelease(const LayerMouse& mouse)
{
    if (!IsOn()) return false;
    m_shell.UpdateCommandUi(); // the prompt of the next step
    if (mouse.button == Qt::LeftButton) {
        m_isPressed = false;
        m_tool->OnLButtonUp(ToolMouseOf(mouse));
        AfterToolEvent();
        Repaint(); // what moved is back in its place among the others
    }
    return true;
}

void MeasureLayer::Abort()
{
    m_isPressed = false;
    m_tool->AbortToolAction();
    UpdateToolActionView();
}

bool MeasureLayer::MouseDoubleClick(const LayerMouse& mouse)
{
    const bool taken = IsOn() && mouse.button == Qt::LeftButton && m_tool->OnDoubleClick(ToolMouseOf(mouse));
    AfterToolEvent();
    return taken;
}

// What is drawn or dragged is shown as a click or a release would leave it now.
bool MeasureLayer::FollowModifiers(const QKeyEvent& event)
{
    if (event.key() != Qt::Key_Shift && event.key() != Qt::Key_Control) return false;
    m_mouse.keys = event.modifiers();
    if (IsOn()) m_tool->OnMouseMove(m_mouse, QApplication::mouseButtons().testFlag(Qt::LeftButton));
    return true;
}

bool MeasureLayer::KeyPress(QKeyEvent* event)
{
    if (!IsOn() || FollowModifiers(*event)) return false;
    if (m_tool->OnKeyDown(event->key(), event->modifiers(), event->count())) {
        AfterToolEvent();
        return true;
    }
    if (event->key() != Qt::Key_Escape) return false;
    OnEscape();
    return true;
}

void MeasureLayer::OnEscape()
{
    if (m_measuring.Tool().GetMeasureMode() != MeasureMode::Select)
        m_measuring.Tool().SetMeasureMode(MeasureMode::Select);
    else if (!m_doc.Selected().empty())
        m_doc.Selection().Clear();
    else
        m_view.SetMode(MouseMode::Pan);
}

std::optional<QCursor> MeasureLayer::Cursor(const LayerMouse& mouse)
{
    const CustomValues::Deferring deferring(m_measuring.GetCustomValues());
    return IsOn() ? m_tool->Cursor(ToolMouseOf(mouse)) : std::nullopt;
}

// ---- The Edit menu

// The user has chosen to work on the image itself, not on one of its layers.
bool MeasureLayer::IsImageCurrent() const
{
    return !m_doc.CurrentLayer() && !m_doc.Layers().empty();
}

// Objects come before the picture whatever the mouse does, unless the user has marked an area of it.
bool MeasureLayer::TakesEdit(EditAction action) const
{
    const CLayer* layer = m_doc.CurrentLayer();
    if (action == EditAction::Paste) return !ObjectsOnClipboard().isEmpty();
    const bool isOfPicture = action == EditAction::SelectAll || m_view.Selection();
    if (!layer || !m_view.HasImage() || (!IsOn() && isOfPicture)) return false;
    const bool worksOnAll = action == EditAction::Copy || action == EditAction::SelectAll;
    return worksOnAll ? !layer->GetObjects().empty() : !m_doc.Selected().empty();
}

QString MeasureLayer::PasteHint() const
{
    return IsImageCurrent() && HasCopied(QLatin1String(kObjectsMimeType)) ? glossan_string("ids_pasteneedslayer")
                                                                          : QString();
}

void MeasureLayer::Edit(EditAction action)
{
    switch (action) {
    case EditAction::Cut:
    case EditAction::Copy:
        Copy(m_view, QLatin1String(kObjectsMimeType), CopyToClipboard(m_doc));
        if (action == EditAction::Cut) m_doc.DeleteObjects(std::vector(m_doc.Selected()));
        break;
    case EditAction::Paste:
        if (IsImageCurrent()) throw Failure("ids_pasteneedslayer");
        if (!m_doc.CurrentLayer()) Measure(MeasureMode::Select);
        if (m_doc.HasUnfinishedObject()) Abort();
        PasteFromClipboard(m_doc, ObjectsOnClipboard());
        break;
    case EditAction::Delete:
        if (m_doc.HasUnfinishedObject())
            Abort();
        else
            m_tool->DeleteSelected(!QApplication::keyboardModifiers().testFlag(Qt::ShiftModifier));
        break;
    case EditAction::SelectAll:
        m_doc.Selection().SelectAll();
        break;
    case EditAction::SelectNone:
        m_doc.Selection().Clear();
    }
}

// ---- What the tools need

void MeasureLayer::Beep()
{
    QApplication::beep();
}

bool MeasureLayer::Ask(const char* question)
{
    return AskYesNo(m_shell.Window(), glossan_string(question));
}

// No question for objects that are written to the log.
bool MeasureLayer::MayDelete(bool asks)
{
    const CsvLog& log = m_measuring.Log();
    AwaitScripts(m_shell.Window(), m_doc, m_measuring, [&] { log.LinesOf(m_doc, m_doc.Selected()); });
    log.WriteCsvLog(m_doc, m_doc.Selected());
    return log.IsEnabled() || MeasureHost::MayDelete(asks);
}

QCursor MeasureLayer::DrawingCursor()
{
    return MeasureCursor(m_measuring.Settings().defaults.cursor);
}

void MeasureLayer::Edit(Mobj& object)
{
    EditProperties(m_shell.Window(), m_doc, object);
}

CMeasureDoc* CurrentMeasureDoc(Shell& shell)
{
    const CScopeView* view = shell.GetFrontView().Get();
    auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
    return layer ? &layer->Document() : nullptr;
}
