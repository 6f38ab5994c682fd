/*
 * Builds a plain text report on the computer and the camera and shows it in a modal dialog. The
 * report is made of blocks whose rows all pass through DiagnosisLines, so a helper leaves a row
 * out by returning an empty string for it. The text is a snapshot, taken when the dialog opens and
 * again on each Refresh. Copy takes the text as it is displayed and doesn't read the camera again.
 */
#include "capture/diagnose.h"

#include "base/text.h"
#include "capture/live/exposuretime.h"
#include "capture/live/livecamera.h"
#include "capture/live/liverecorder.h"
#include "capture/live/livestatus.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QPlainTextEdit>
#include <QThread>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kDiagnoseDialog = "IDD_DIAGNOSE";

// A row without a value is left out.
QString DiagnosisLines(std::initializer_list<std::pair<const char*, QString>> rows)
{
    QString lines;
    for (const auto& [name, value] : rows)
        if (!value.isEmpty()) lines += glossan_dlgtext(kDiagnoseDialog, QLatin1String(name)) + u": "_s + value + u'\n';
    return lines;
}

QString PixelsText(QSize size)
{
    // QSize counts as empty when either side is zero or less, so a size that isn't known drops its
    // row instead of showing as 0 x 0.
    return size.isEmpty() ? QString() : SizeText(size);
}

// Names only: the id of a network stream may hold its password.
QString ComputerLines(const LiveCamera& camera)
{
    // With no camera the row stays and says so, since finding none is itself a result.
    QStringList found;
    for (const CameraDevice& device : camera.Devices())
        found << device.name;
    return DiagnosisLines({{"System", QSysInfo::prettyProductName()},
                           {"Kernel", QSysInfo::kernelVersion() + u' ' + QSysInfo::currentCpuArchitecture()},
                           {"Processor cores", QString::number(QThread::idealThreadCount())},
                           {"Cameras found", found.isEmpty() ? glossan_string("ids_none") : found.join(u"; "_s)},
                           {"Open camera", camera.IsOpen() ? camera.Device().name : glossan_string("ids_none")}});
}

QString CameraLines(const LiveCamera& camera)
{
    using enum CameraOptionCode;
    const CameraModelInfo& model = camera.Model();
    const LiveGeometry& geometry = camera.Geometry();
    // An option without a range gives no text. A number in its place would look like a value that
    // the camera had reported.
    const auto number = [&](CameraOptionCode option) {
        return camera.Range(option) ? QString::number(camera.Get(option)) : QString();
    };
    const bool isWarm = camera.Range(SensorTemperature).has_value();
    return DiagnosisLines(
        {{"Model", model.name},
         {"Serial number", model.serialNumber},
         {"Sensor", PixelsText(geometry.sensor)},
         {"Pixel size", model.pixelWidth > 0 ? NumberToText(model.pixelWidth, 2) + u" µm"_s : QString()},
         {"Resolution", PixelsText(geometry.video)},
         {"Region of interest", PixelsText(geometry.roi.size())},
         {"Binning", QString::number(geometry.Bin())},
         {"Bit depth", number(BitDepth)},
         {"Gain", number(Gain)},
         {"Temperature", isWarm ? TemperatureText(int(camera.Get(SensorTemperature)), true) : QString()}});
}

QString StreamLines(const LiveCamera& camera)
{
    // Before the first frame a default one stands in, so the rows below need no second case.
    const CameraFrame frame = camera.GrabFrame().value_or(CameraFrame());
    const RecordStatus record = camera.Recorder().Status();
    // An empty path takes both recording rows out. Beside a path, a count of 0 is still printed,
    // because it tells that nothing was dropped.
    const auto ofRecording = [&](int frames) { return record.path.isEmpty() ? QString() : QString::number(frames); };
    return DiagnosisLines(
        {{"Exposure time", frame.exposureTime > 0 ? FormatExposureTime(frame.exposureTime) : QString()},
         {"Last frame", QString::number(frame.number)},
         {"Frame rate", NumberToText(camera.FrameRate(), 1)},
         {"Frames recorded", ofRecording(record.frames)},
         {"Frames dropped in recording", ofRecording(record.dropped)}});
}

} // namespace

QString DiagnosisText(const LiveCamera& camera)
{
    // Each row ends with a line break, so the additional one makes a blank line between computer
    // and camera. The blocks about the camera are built only while one is open.
    return ComputerLines(camera) + (camera.IsOpen() ? u'\n' + CameraLines(camera) + StreamLines(camera) : QString());
}

void trelm_diagnose(const LiveCamera& camera, QWidget* parent)
{
    // The dialog lives on the stack, and the layout makes it the parent of the text and the Close
    // box, which go with it. The button handlers hold references to locals; that works because
    // exec() returns only after the dialog is closed.
    QDialog dialog(parent);
    dialog.setWindowTitle(u"Diagnose"_s);
    auto* text = new QPlainTextEdit(DiagnosisText(camera));
    text->setReadOnly(true);
    // Measured in characters and lines of the dialog's font, so the room for text grows with the
    // font.
    text->setMinimumSize(dialog.fontMetrics().averageCharWidth() * 75, dialog.fontMetrics().lineSpacing() * 24);
    auto* close = new QDialogButtonBox(QDialogButtonBox::Close);
    // The Close button has the reject role, so the box emits rejected for it.
    QObject::connect(close, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);

    auto* layout = new QVBoxLayout(&dialog);
    auto* buttons = new QHBoxLayout;
    layout->addWidget(text);
    layout->addLayout(buttons);
    AddButton(*buttons, "refresh", u"&Refresh"_s, [&] { text->setPlainText(DiagnosisText(camera)); });
    AddButton(*buttons, "copy", u"C&opy"_s, [&] { QGuiApplication::clipboard()->setText(text->toPlainText()); });
    buttons->addWidget(close, 1);
    glossan_dialog(&dialog, kDiagnoseDialog);
    dialog.exec();
}

void RegisterDiagnose(CommandTable& table, LiveCamera& camera)
{
    // The command holds a reference: the camera must live as long as the table can run it. The
    // parent window is looked up at each run.
    table.Add(Command{.id = {CommandOwner::MainFrame, 31055},
                      .text = "ids_menudiagnose",
                      .menu = "help",
                      .order = 800,
                      .run = [&camera](const Target& target) { trelm_diagnose(camera, target.shell.Window()); }});
}
