#pragma once

#include "app/mainwindow.h"
#include "camera/camerapane.h"
#include "camera/panelgroup.h"
#include "capture/live/videoframe.h"
#include "view/scopeview.h"
#include "waituntil.h"

#include <QTest>

[[noreturn]] inline void GiveUp(const QString& why)
{
    throw std::runtime_error(why.toStdString());
}

inline void WaitFor(const char* what, const std::function<bool()>& done)
{
    if (!WaitUntil(done)) GiveUp(QStringLiteral("waited in vain for ") + QString::fromUtf8(what));
}

// The steps that every user of the whole program does. One that can't be done throws.
class ProgramUser {
public:
    CMainFrame& Frame() { return *window->frame; }
    LiveCamera& Camera() { return window->program->Camera(); }
    Services& GetServices() { return window->GetServices(); }
    const CommandTable& Commands() const { return window->Commands(); }

    Target Front()
    {
        ChildWindow* front = Frame().ActiveWindow();
        return {Frame(), front, front ? front->View() : nullptr};
    }
    CScopeView& FrontView()
    {
        if (!Front().view) GiveUp(QStringLiteral("no image is in front"));
        return *Front().view;
    }
    CScopeView& Live()
    {
        if (!CurrentVideoFrame(Frame())) GiveUp(QStringLiteral("no live window"));
        return *CurrentVideoFrame(Frame())->View();
    }

    // The first such command that is enabled for the window in front, once there is one. Several may have one text.
    const Command& EnabledCommand(const char* what, const std::function<bool(const Command&)>& isWanted)
    {
        const auto& rows = Commands().Commands();
        auto found = rows.end();
        WaitFor(what, [&] {
            found = std::ranges::find_if(rows,
                                         [&](const Command& row) { return IsEnabled(row, Front()) && isWanted(row); });
            return found != rows.end();
        });
        return *found;
    }

    QWidget& Panel(const QString& title) // of the camera pane, opened
    {
        for (CPanelGroup* group : Frame().findChild<CCameraPane*>()->findChildren<CPanelGroup*>()) {
            auto* heading = group->findChild<QAbstractButton*>(QString(), Qt::FindDirectChildrenOnly);
            if (group->isHidden() || heading->text() != title) continue;
            if (!group->IsOpen()) heading->click();
            for (QWidget* child : group->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
                if (child != heading) return *child;
        }
        GiveUp(QStringLiteral("no panel ") + title);
    }

    void ClickImage(const QPointF& place) // in front, in its pixels
    {
        const QPoint at = FrontView().Map().ToClient(place).toPoint();
        QTest::mouseMove(FrontView().viewport(), at);
        QTest::mouseClick(FrontView().viewport(), Qt::LeftButton, {}, at);
    }

    void WaitForFrames(int count) // that the live window shows
    {
        const QObject listener;
        QObject::connect(&Camera(), &LiveCamera::FrameReady, &listener, [&] { --count; });
        WaitFor("frames", [&] { return count <= 0 && Live().HasImage(); });
    }

protected:
    std::unique_ptr<MainWindow> window;
};
