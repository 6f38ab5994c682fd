/*
 * Checks for each simulated camera that the opened panels need no more width than the pane has
 * when its vertical scroll bar is showing. The fixture adds the region and preset panels, and the
 * test then saves a camera's layout, makes a pane and expands it, in this order.
 */
#include "camera/panecamera.h"
#include "camera/presets/register.h"
#include "platform/sarnix/simulated/simulated.h"

#include <QMenu>
#include <QScrollBar>

namespace {
class PaneWidth : public PaneFixture, public testing::WithParamInterface<bool> {
protected:
    PaneWidth() : PaneFixture(GetParam())
    {
        RegisterRoiPanel(panels);
        RegisterPresetPanel(panels);
    }
    void ExpandAll()
    {
        // Relies on the expanding action being the last one in the pane's menu. The wait lets
        // pending layout events run before anything is measured.
        QMenu menu;
        pane->OnBeforeShowPaneMenu(menu);
        menu.actions().last()->trigger();
        pane->resize(pane->sizeHint().width(), 600);
        QTest::qWait(0);
    }
};
} // namespace

// The pane doesn't scroll sideways: what is wider can't be reached.
TEST_P(PaneWidth, EveryPanelOfEveryCameraFits)
{
    for (const CameraDevice& device : SimulatedCameras(GetParam())) {
        SaveLayout(shell.GetServices().profile, LayoutOf(*OpenSimulatedCamera(device.id), {}));
        MakePane();
        ExpandAll();
        // The scroll bar's width is taken off even if it isn't showing, which is the narrowest
        // case.
        const int width = pane->width() - pane->verticalScrollBar()->sizeHint().width();
        for (const CCameraBaseDlg* panel : pane->findChildren<CCameraBaseDlg*>()) {
            const QString title = panel->parentWidget()->findChild<QAbstractButton*>()->text();
            EXPECT_LE(panel->minimumSizeHint().width(), width) << qPrintable(device.id + u' ' + title);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Editions, PaneWidth, testing::Bool());
