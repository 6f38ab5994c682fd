/*
 * Puts one chosen window in front, runs a command on it and leaves as little behind as it can, so
 * that many commands can be tried in a row. ShowFront compares the frame with the snapshot in
 * m_shown and rebuilds only where they differ. Run leaves that snapshot alone, so whatever a
 * command has opened, closed or edited shows up at the next ShowFront.
 */
#include "harduse/fronts.h"

#include "capture/live/liverecorder.h"
#include "capture/live/livesource.h"
#include "modal.h"
#include "widgets/progressdlg.h"

#include <QDialogButtonBox>
#include <QPushButton>

void LoseAll(QDialog& dialog)
{
    // The order counts: Discard is clicked where there is one, Yes only without it, and a dialog
    // with neither is rejected.
    if (const auto* buttons = dialog.findChild<QDialogButtonBox*>())
        for (const auto kind : {QDialogButtonBox::Discard, QDialogButtonBox::Yes})
            if (QPushButton* button = buttons->button(kind)) return button->click();
    dialog.reject();
}

CommandWalk::Shown CommandWalk::Now()
{
    const CScopeView* view = m_place.Front().view;
    const bool isStill = view && view->Kind() == ViewKind::Still;
    // The version makes an edited picture count as a change though its windows are the same; other
    // views always get the default one.
    return {m_place.Frame().Windows(), m_place.Frame().ActiveWindow(),
            isStill ? view->Still()->CurrentVersion() : StillImage::Version()};
}

void CommandWalk::ShowFront()
{
    CMainFrame& frame = m_place.Frame();
    frame.show();
    // m_shown is empty at first, so the first call always builds the front.
    if (m_shown == Now()) return;
    // Closing may ask about unsaved work, so LoseAll answers until the front is shown again.
    const auto before = std::exchange(m_place.onDialog, LoseAll);
    EXPECT_TRUE(frame.CloseWindows(frame.Windows()));
    ProcessPostedEvents();
    m_front.show(m_place);
    m_place.onDialog = before;
    m_shown = Now();
}

void CommandWalk::AwaitFiles()
{
    ProcessPostedEvents();
    WaitFor("the files", [&] { return !m_place.Frame().findChild<CProgressDlg*>(); });
}

void CommandWalk::Run(const Command& command, const std::function<void()>& look)
{
    const LiveCamera& camera = m_place.Camera();
    const auto isChecked = [&] { return command.checked && command.checked(m_place.Front()); };
    const auto records = [&] { return (camera.State() & Recording) != 0; };
    const bool wasChecked = isChecked();
    ::Run(command, m_place.Front());
    AwaitFiles();
    look();
    if (records()) WaitFor("a frame", [&] { return camera.Recorder().Status().frames > 0; }); // none is a failure
    // A command without a check mark is false both times, so it runs again only to end a
    // recording.
    if (IsEnabled(command, m_place.Front()) && (isChecked() != wasChecked || records()))
        ::Run(command, m_place.Front());
    WaitFor("the end of the recording", std::not_fn(records));
    if (camera.IsOpen()) // a turned picture would close the next dialog
        WaitFor("the picture as the camera has it now", [&] {
            // The corner isn't square, so a quarter turn would make it 2 by 1 and the comparison
            // fail.
            constexpr QRect kCorner(0, 0, 1, 2);
            const auto& source = static_cast<LiveSource&>(CurrentVideoFrame(m_place.Frame())->View()->Source());
            return source.InNextPicture(kCorner) == kCorner;
        });
}
