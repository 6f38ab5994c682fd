#include "process/previewdlg.h"

#include "image/convert.h"
#include "modal.h"
#include "view/fakeshell.h"
#include "view/save/save.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/numedit.h"
#include "widgets/progressdlg.h"

#include <QSlider>
#include <cstring>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {
// A grey image, to which the routines add a value.
class Preview : public testing::Test {
protected:
    explicit Preview(int side = 1)
    {
        PackedDib dib(side, side, 8);
        std::memset(dib.EditBits(), 100, size_t(dib.Stride() * side));
        view = shell.OpenImageWindow({.image = dib, .unsaved = false});
    }

    int Pixel(int x = 0, int y = 0) const { return PixelAt(view->Still()->Image(), x, y).red; }
    int Steps() const { return int(view->Still()->History().Steps().size()); }
    static bool Settled(const PreviewSession& session)
    {
        return WaitUntil([&] { return !session.IsBusy(); });
    }

    ImageRoutine Add(int value)
    {
        return InPlace([this, value](PackedDib& dib) {
            ++runs;
            std::memset(dib.EditBits(), *dib.Bits() + value, size_t(dib.Stride() * dib.Height()));
            return value != 0;
        });
    }

    ImageRoutine Endless()
    {
        return [this](const PackedDib&, Progress& progress) -> PackedDib {
            for (++runs;; std::this_thread::yield())
                progress.ThrowIfCancelled();
        };
    }

    std::atomic<int> runs = 0;
    FakeShell shell;
    CScopeView* view;
};

class LargePreview : public Preview {
protected:
    LargePreview() : Preview(2000) {}
};
} // namespace

TEST_F(Preview, ANewerRoutineCancelsTheOlderAndApplyUsesItsResult)
{
    PreviewSession session(shell, *view);
    session.Preview(Endless());
    ASSERT_TRUE(WaitUntil([&] { return runs == 1; }));
    for (int value = 1; value <= 10; ++value)
        session.Preview(Add(value));
    ASSERT_TRUE(Settled(session));
    EXPECT_EQ(Pixel(), 110);
    EXPECT_EQ(Steps(), 1);
    EXPECT_TRUE(session.Apply(u"Add"_s));
    EXPECT_EQ(runs, 2) << "those in between never start, and Apply computes nothing again";
    EXPECT_EQ(Steps(), 2);
}

TEST_F(Preview, EndsWithWhatWasApplied)
{
    {
        PreviewSession session(shell, *view);
        EXPECT_TRUE(session.Apply(u"First"_s, Add(7)));
        EXPECT_TRUE(session.Apply(u"Second"_s, Add(9)));
        EXPECT_FALSE(session.Apply(u"Nothing"_s, Add(0)));
        session.Preview(Add(50));
        ASSERT_TRUE(Settled(session));
        EXPECT_EQ(Pixel(), 150);
        EXPECT_FALSE(view->MayClose());
        session.Preview(Add(60)); // comes when the session is gone
    }
    EXPECT_TRUE(view->MayClose());
    EXPECT_EQ(Pixel(), 109);
    EXPECT_EQ(Steps(), 3);
    view->Still()->History().Undo();
    EXPECT_EQ(Pixel(), 107);
}

TEST_F(Preview, IsNotWhatIsRescuedWhenTheProgramIsTerminated)
{
    PreviewSession session(shell, *view);
    session.Preview(Add(5));
    ASSERT_TRUE(Settled(session));
    ASSERT_EQ(Pixel(), 105);
    RescueImages(shell);
    EXPECT_EQ(Pixel(), 100);
}

TEST_F(Preview, GoesOnFromTheResultAndUndoes)
{
    PreviewSession session(shell, *view, PreviewSession::AfterApply::Continue);
    EXPECT_TRUE(session.Apply(u"Add"_s, Add(7)));
    EXPECT_TRUE(session.Apply(u"Again"_s));
    EXPECT_EQ(Pixel(), 114);
    session.Preview(Add(50));
    session.Undo();
    ASSERT_TRUE(Settled(session));
    EXPECT_EQ(Pixel(), 107) << "the preview that was under way is dropped";
    session.Undo();
    session.Undo();
    EXPECT_EQ(Pixel(), 100);
    EXPECT_EQ(Steps(), 1);
    EXPECT_EQ(session.AppliedSteps(), 0);
}

TEST_F(Preview, FailureAndCancelRecordNothing)
{
    const ImageRoutine failing = [](const PackedDib&, Progress&) -> PackedDib { throw Failure("ids_memory"); };
    const WithDialogs<CProgressDlg> user([](CProgressDlg& dialog) { dialog.reject(); });
    EXPECT_THROW(EditImage(shell, *view, u"Slow"_s, Endless()), Cancelled);
    PreviewSession session(shell, *view);
    EXPECT_FALSE(session.Apply(u"Slow"_s, Endless()));
    EXPECT_TRUE(shell.failures.isEmpty());
    session.Preview(Add(5));
    ASSERT_TRUE(Settled(session));
    session.Preview(failing);
    ASSERT_TRUE(Settled(session));
    EXPECT_EQ(shell.failures, QStringList{u"ids_memory"_s});
    EXPECT_EQ(Pixel(), 100);
    EXPECT_EQ(Steps(), 1);
}

TEST_F(LargePreview, TheVisiblePartComesFirst)
{
    shell.Window()->show();
    view->SetZoomRatio({4, 1});
    view->ScrollTo({1000, 1000});
    PreviewSession session(shell, *view);
    std::vector<std::pair<int, int>> shown; // the centre and a corner
    QObject::connect(view->Still(), &ImageSource::Changed, &session,
                     [&] { shown.emplace_back(Pixel(1000, 1000), Pixel()); });
    session.Preview(Add(5), 3);
    ASSERT_TRUE(Settled(session));
    EXPECT_EQ(shown, (std::vector<std::pair<int, int>>{{105, 100}, {105, 105}}));
    session.Preview(Add(9), 3);
    EXPECT_TRUE(session.Apply(u"Add"_s));
    EXPECT_EQ(Pixel(), 109) << "a part is never applied";
    QObject::disconnect(view->Still(), nullptr, &session, nullptr);
}

TEST_F(Preview, TheDialogShowsEachValueAtOnce)
{
    PreviewSession session(shell, *view);
    const WithDialogs<CPreviewDlg> user([&](QDialog& dialog) {
        auto* box = dialog.findChild<CNumEdit*>(u"value0"_s);
        auto* slider = dialog.findChild<QSlider*>(u"slider0"_s);
        EXPECT_EQ(dialog.focusWidget(), box);
        box->SetValue(20);
        slider->setValue(slider->maximum());
        EXPECT_EQ(box->GetValue(), 50);
        box->SetValue(33); // between two steps
        EXPECT_TRUE(WaitUntil([&] { return Pixel() == 133; }));
        dialog.accept();
    });
    EXPECT_EQ(EditWithPreview(nullptr, "IDD_TEST", u"Add"_s, {{u"Value:"_s, -50, 50, 0, 5}}, session,
                              [&](const QList<double>& values) { return Add(int(values[0])); }),
              QList<double>{33});
}
