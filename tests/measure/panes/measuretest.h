/*
 * Gives the tests a shell with the measuring panes registered and ways to open images, run
 * commands and click in image coordinates. Open() also attaches the layers, which DocOf() and
 * FirstOf() rely on. A view made in another way needs Attach() first.
 */
#pragma once

#include "measure/panes/measurelayer.h"
#include "measure/panes/register.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"

#include <QTest>

// The program with measuring on its image windows.
class MeasureTest : public testing::Test {
protected:
    MeasureTest()
    {
        RegisterMeasurePanes(table, measuring);
        shell.Window()->show();
    }

    // Views have to go while measuring and calibration still exist; the shell itself is destroyed
    // after both.
    ~MeasureTest() override { shell.DeleteWindows(); }

    void Attach(CScopeView& view)
    {
        for (const LayerRow& row : table.Layers())
            row.attach(shell, view);
    }
    CScopeView& Open(NewImage image)
    {
        CScopeView& view = *shell.OpenImageWindow(std::move(image));
        Attach(view);
        QTest::qWait(1); // it gets its size
        return view;
    }
    // Runs a command of the view on the active window; both must exist.
    bool Start(int number)
    {
        ChildWindow* window = shell.ActiveWindow();
        return ::Run(*table.Find({CommandOwner::View, number}), {shell, window, window->View()});
    }

    static CMeasureDoc& DocOf(const CScopeView& view) { return view.FindLayer<MeasureLayer>()->Document(); }
    static Mobj& FirstOf(const CScopeView& view) { return *DocOf(view).Layers().at(0)->GetObjects().at(0); }

    static void Click(CScopeView& view, QPointF image, Qt::MouseButton button = Qt::LeftButton)
    {
        // Tests give image points, while the mouse needs those of the viewport.
        const QPoint at = view.Map().ToClient(image).toPoint();
        QTest::mouseMove(view.viewport(), at);
        QTest::mouseClick(view.viewport(), button, {}, at);
    }

    FakeShell shell;
    Calibration calibration{shell.GetServices()};
    Measuring measuring{shell.GetServices(), calibration};
    CommandTable table{false};
};

enum MeasureCommand {
    ObjectSelect = 30864,
    DrawRectangle = 31624,
    DrawLine = 31017,
    DrawPolygon = 31191,
    ScaleBarCommand = 31439
};
