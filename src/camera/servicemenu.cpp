/*
 * Fills the service menu of an open camera and carries out its commands: settings to and from
 * files or the camera's memory, name, network address, temperature log and test patterns.
 * FillServiceMenu looks at what the camera offers and adds the matching entries, each of which
 * runs its command within Guarded. The commands ask the user first, then fetch the camera or one
 * of its interfaces again through OpenCamera or PartOf, which throw Cancelled if it is gone. No
 * interface pointer may therefore be kept across a dialog.
 */
#include "camera/servicemenu.h"

#include "camera/addressdlgs.h"
#include "capture/live/videoframe.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/settingsfile.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"

#include <QFileDialog>
#include <QMenu>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// The camera may be pulled while a menu or a dialog is open, so each step asks for it anew.
ISarnixCamera& OpenCamera(const LiveCamera& camera)
{
    if (!camera.IsOpen()) throw Cancelled();
    return *camera.Interface();
}

// Throws Cancelled as well when the camera lacks the interface, so callers can use the reference
// without a check.
template <class Part> Part& PartOf(const LiveCamera& camera)
{
    Part* part = camera.Query<Part>();
    if (!part) throw Cancelled();
    return *part;
}

QString AskSettingsPath(QWidget* parent, QFileDialog::AcceptMode mode)
{
    const bool saves = mode == QFileDialog::AcceptSave;
    QFileDialog dialog = MakeFileDialog(parent, saves ? QFileDialog::tr("Save As") : QFileDialog::tr("Open"));
    dialog.setNameFilters({FileFilter(glossan_dlgtext("IDD_FILETYPES", u"Ini Files"_s), {u"ini"_s}),
                           FileFilter(glossan_dlgtext("IDD_FILETYPES", u"JSON Files"_s), {u"json"_s}), AllFiles()});
    dialog.setAcceptMode(mode);
    dialog.setDefaultSuffix(u"ini"_s);
    if (saves) LetNameFollowType(dialog);
    // The open dialog yields a list; value(0) turns an empty one into an empty path, which then
    // counts as cancelled just as when saving.
    const QString path = saves ? ChooseSavePath(dialog) : ChooseOpenPaths(dialog).value(0);
    if (path.isEmpty()) throw Cancelled();
    return path;
}

void ExportToFile(LiveCamera& camera, QWidget* parent)
{
    const QString path = AskSettingsPath(parent, QFileDialog::AcceptSave);
    // The settings are read from the camera before SaveChosenFile is entered, so a failure there
    // leaves the chosen file untouched.
    SaveChosenFile(parent, path, ExportCameraSettings(OpenCamera(camera), path));
}

void ImportFromFile(Shell& shell, LiveCamera& camera, QWidget* parent)
{
    const QString path = AskSettingsPath(parent, QFileDialog::AcceptOpen);
    // 1,048,576 bytes, the limit handed to ReadChosenFile.
    constexpr int kMaxBytes = 1 << 20;
    const QByteArray text = ReadChosenFile(parent, path, kMaxBytes);
    // The whole text is turned into values before the first of them is applied, so a file that
    // fails to parse changes nothing on the camera.
    const OptionValues values = ImportCameraSettings(OpenCamera(camera), path, text);
    const auto bin = values.find(CameraOptionCode::HardwareBin);
    const OptionValue present = camera.Get(CameraOptionCode::HardwareBin);
    // The question is put with the binning the file asks for or, if the file doesn't mention it,
    // with the present one. On a refusal none of the values is applied.
    if (!MayChangeReadout(shell, camera, camera.Resolution(), bin == values.end() ? present : bin->second)) return;
    const auto showAll = qScopeGuard([&] { camera.OnResolutionChanged(false); }); // also what came before a failure
    // Fetches the camera once more, as it may have gone since the values were read. If this
    // throws, the guard above still runs.
    ApplyOptionValues(OpenCamera(camera), values);
}

// Without an address, the call exports the start settings. A Failure is wrapped in a new one that
// carries the text of the first as its reason.
void ExportToMemory(LiveCamera& camera, std::optional<uint32_t> address)
{
    try {
        PartOf<ISettingsMemory>(camera).ExportSettings(address);
    } catch (const Failure& failure) {
        throw Failure("ids_dfcexportfail", {}, FailureText(failure));
    }
}

void ExportAsStartSettings(LiveCamera& camera, QWidget*)
{
    ExportToMemory(camera, std::nullopt);
}

void ExportToAddress(LiveCamera& camera, QWidget* parent)
{
    if (CAddressDlg dialog(parent); dialog.exec() == QDialog::Accepted) ExportToMemory(camera, dialog.Address());
}

void Rename(LiveCamera& camera, QWidget* parent)
{
    const auto name =
        AskName(parent, {.text = PartOf<ICameraName>(camera).get_Name(), .required = false, .valid = IsValidFileName});
    // No value means that the user gave up. An empty name is a valid answer, as the name isn't
    // required, and is passed on to the camera.
    if (!name) return;
    PartOf<ICameraName>(camera).put_Name(*name);
    // Sent after the new name is set, so that listeners which read it again get the new one.
    emit camera.DevicesChanged();
}

void SetIpAddress(LiveCamera& camera, QWidget* parent)
{
    const GigeIpRecord before = PartOf<IGigeAddress>(camera).DllGigeReadId();
    CGigenetDlg dialog(parent, before);
    // An unchanged record is not written, and the message about the update stays away too.
    if (dialog.exec() != QDialog::Accepted || dialog.Record() == before) return;
    PartOf<IGigeAddress>(camera).DllGigeWriteId(dialog.Record());
    ShowMessage(parent, glossan_string("ids_updategige"));
}

void ExportTemperatures(LiveCamera& camera, QWidget* parent)
{
    // The lines are made before the path is asked for, so readings that arrive while the dialog is
    // open are not in the file.
    const QByteArray lines = TemperatureLogCsv(camera.TemperatureLog());
    if (const QString path = AskSavePath(parent, {u"Csv Files"_s, u"csv"_s}); !path.isEmpty())
        SaveChosenFile(parent, path, lines);
}

void AddTestPatterns(QMenu& menu, LiveCamera& camera)
{
    const std::pair<int, QString> patterns[] = {{0, glossan_string("ids_none")},
                                                {3, u"Monochrome &Diagonal Stripes"_s},
                                                {5, u"Monochrome &Vertical Stripes"_s},
                                                {7, u"Monochrome &Horizontal Stripes"_s},
                                                {9, u"&Chromatic Diagonal Stripes"_s}};
    for (const auto& [value, text] : patterns) {
        // The pattern is copied into the function, which runs long after the loop. The camera is
        // the context of the connection, so the entry does nothing once the camera object is
        // destroyed.
        QAction* action = menu.addAction(glossan_menutext(text), &camera, [&camera, pattern = value] {
            Guarded([&] { camera.Put(CameraOptionCode::TestPattern, pattern); });
        });
        action->setCheckable(true);
        // The mark is read just once, here. After a change of the pattern the menu must be filled
        // anew to show the right one.
        action->setChecked(camera.Get(CameraOptionCode::TestPattern) == value);
    }
}

} // namespace

// Writes one line for each reading: the time in quotes, a comma and a space, then the degrees with
// one decimal. 253 tenths become 25.3, 250 become 25.0 and -5 become -0.5. An empty log gives an
// empty array.
QByteArray TemperatureLogCsv(const CameraTemperatureLog& log)
{
    QByteArray lines;
    for (const auto& [time, tenths] : log)
        lines += '"' + time.toString(u"yyyyMMdd'T'HH:mm:ss").toLatin1() + "\", " +
                 QByteArray::number(tenths / 10.0, 'f', 1) + '\n';
    return lines;
}

// Adds to the menu without clearing it, so it expects an empty one. Without an open camera of the
// Sdk kind, or for a model with the Video flag, the menu is disabled and stays empty.
void FillServiceMenu(QMenu& menu, Shell& shell, LiveCamera& camera, QWidget* parent)
{
    const CameraModelInfo& model = camera.Model();
    const bool isSdk = camera.IsOpen() && KindOf(model.type) == CameraKind::Sdk && !model.Has(CameraFlag::Video);
    menu.menuAction()->setEnabled(isSdk);
    if (!isSdk) return;
    // Each action keeps its own copy of run, because this helper is gone when the user picks an
    // entry. The camera is held by reference and must outlive the actions.
    const auto add = [&](QMenu& to, const char* text, std::function<void(LiveCamera&, QWidget*)> run,
                         bool enabled = true) {
        to.addAction(glossan_string(text), parent, [&camera, parent, run] {
              Guarded([&] { run(camera, parent); });
          })->setEnabled(enabled);
    };
    add(menu, "ids_exsf", ExportToFile);
    QMenu& memory = *menu.addMenu(glossan_string("ids_exse"));
    // The pointer from Query serves as the enabled flag: without settings memory both entries are
    // visible but grey.
    add(memory, "ids_exs0", ExportAsStartSettings, camera.Query<ISettingsMemory>());
    add(memory, "ids_exsa", ExportToAddress, camera.Query<ISettingsMemory>());
    // Brings the import, which needs the shell too, to the signature that add expects.
    const auto importFile = [&shell](LiveCamera& open, QWidget* window) { ImportFromFile(shell, open, window); };
    add(menu, "ids_imsf", importFile, !camera.State()); // they may change the size of the picture
    menu.addSeparator();
    if (camera.Query<ICameraName>()) add(menu, "ids_renamecamera", Rename);
    if (camera.Query<IGigeAddress>()) add(menu, "ids_ipaddress", SetIpAddress);
    // QMenu by default merges neighbouring separators, so a group without entries leaves no double
    // line.
    menu.addSeparator();
    // A camera without a sensor gets no entry at all; one with a sensor but no readings yet gets a
    // grey one.
    if (camera.Range(CameraOptionCode::SensorTemperature))
        add(menu, "ids_extemp", ExportTemperatures, !camera.TemperatureLog().empty());
    menu.addSeparator();
    if (camera.Range(CameraOptionCode::TestPattern))
        AddTestPatterns(*menu.addMenu(glossan_menutext(u"Test Pattern"_s)), camera);
}
