/*
 * Builds the modal sheet of trigger options from a table of pages that depends on the open camera,
 * and remembers which page was used last. The table holds functions that create the pages; they
 * refer to the caller's camera, sequence and hooks, which must outlive the sheet. ShowTriggerSheet
 * blocks until the dialog is closed.
 */
#include "camera/trigger/triggersheet.h"

#include "camera/trigger/ioadvancedpage.h"
#include "camera/trigger/iocontrolpage.h"
#include "camera/trigger/outputpage.h"
#include "camera/trigger/sequencepage.h"
#include "capture/live/livecamera.h"
#include "capture/shotseries.h"
#include "view/preferencessheet.h"
#include "view/save/sequenceoption.h"
#include "view/shell.h"

#include <QTabWidget>

namespace {

// Both the sheet's title and the key that assigns the rows to it, so the two must stay equal.
constexpr const char* kTitle = "ids_options";
constexpr IntSetting kStartPage{"IoControl", "Page", 0, 0, 1};

CommandTable PagesOf(Shell& shell, LiveCamera& camera, LiveSequence& sequence, const TriggerSheetHooks& hooks)
{
    Profile& profile = shell.GetServices().profile;
    CommandTable table(shell.GetServices().Astronomy());
    const auto add = [&](const char* title, std::function<CPreferencePage*(Shell&)> create) {
        table.Add(PreferenceRow{.title = title, .order = 0, .create = std::move(create), .sheet = kTitle});
    };
    add("ids_ioctrlop", [&](Shell&) {
        auto* page = new COutputPage(shell, camera.GetCaptureFormat() == CaptureFormat::Raw);
        // The sample lets the page show names for a shot of this camera.
        page->Names().AddSamplePicture(SampleShot(camera));
        return page;
    });
    add("ids_squ", [&](Shell&) { return new CSequencePage(profile, camera, sequence, hooks.sequenceApplied); });
    // The two I/O pages depend on the camera, so the number of pages varies.
    if (camera.Model().ioLines) add("ids_ioctrl", [&](Shell&) { return new CIoControlPage(camera); });
    if (CIoAdvancedPage::IsOffered(camera))
        add("ids_adv", [&](Shell&) { return new CIoAdvancedPage(profile, camera, hooks.triggerMixChanged); });
    return table;
}

class CTriggerSheet : public CPreferencesSheet {
public:
    CTriggerSheet(Shell& shell, const CommandTable& pages, QWidget* parent)
        : CPreferencesSheet(shell, pages, parent, kTitle)
    {
        Profile& profile = shell.GetServices().profile;
        Pages().setCurrentIndex(profile.Get(kStartPage));
        connect(&shell.Events(), &ShellEvents::PreferencesChanged, this,
                [this, &profile] { profile.Set(kStartPage, Pages().currentIndex()); });

        // OK confirms what the user has seen, changed or not: such as a launch time that has stayed as proposed.
        const auto markSeen = [this] { emit CurrentPage().Modified(); };
        connect(&Pages(), &QTabWidget::currentChanged, this, markSeen);
        // The first page needs its own call, as it was selected before the signal was connected.
        markSeen();
    }
};

} // namespace

void ShowTriggerSheet(QWidget* parent, Shell& shell, LiveCamera& camera, LiveSequence& sequence,
                      const TriggerSheetHooks& hooks)
{
    if (!camera.IsOpen()) return;
    CTriggerSheet sheet(shell, PagesOf(shell, camera, sequence, hooks), parent);
    // The pages refer to the camera, so the sheet must not stay open without it; rejecting ends
    // exec below.
    QObject::connect(&camera, &LiveCamera::Closed, &sheet, &QDialog::reject);
    sheet.exec();
}
