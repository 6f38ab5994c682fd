#include "process/preview.h"

#include "modal.h"

#include <QDialog>
#include <QDoubleSpinBox>
#include <QSlider>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {
// A grey pixel, to which the process adds a value.
class Preview : public testing::Test {
protected:
    Preview()
    {
        PackedDib dib(1, 1, 8);
        *dib.EditBits() = 100;
        image.Load(dib, {});
    }

    int Pixel() const { return *image.Image().Bits(); }
    int Steps() const { return int(image.History().Steps().size()); }

    bool Add(PackedDib& dib)
    {
        ++runs;
        if (value == 0) return false;
        *dib.EditBits() = uint8_t(*dib.Bits() + value);
        return true;
    }

    StillImage image;
    double value = 0;
    int runs = 0;
    PreviewSession::Process process = [this](PackedDib& dib) { return Add(dib); };
};
} // namespace

TEST_F(Preview, ShowsTheLastOfManyChangesOnce)
{
    PreviewSession session(image, process);
    for (value = 1; value < 10; ++value)
        session.Refresh();
    QTest::qWait(1);
    EXPECT_EQ(Pixel(), 110);
    EXPECT_EQ(runs, 1);
    value = 5;
    session.Refresh();
    QTest::qWait(1);
    EXPECT_EQ(Pixel(), 105) << "previews start from the image as it was";
    value = 0;
    session.Refresh();
    QTest::qWait(1);
    EXPECT_EQ(Pixel(), 100);
    EXPECT_EQ(Steps(), 1);
}

TEST_F(Preview, EndsWithWhatWasApplied)
{
    {
        PreviewSession session(image, process);
        value = 7;
        session.Refresh();
        QTest::qWait(1);
    }
    EXPECT_EQ(Pixel(), 100) << "cancelled";
    {
        PreviewSession session(image, process);
        value = 7;
        EXPECT_TRUE(session.Apply(u"First"_s));
        value = 9;
        EXPECT_TRUE(session.Apply(u"Second"_s));
        value = 0;
        EXPECT_FALSE(session.Apply(u"Nothing"_s));
        value = 50;
        session.Refresh();
        QTest::qWait(1);
        EXPECT_EQ(Pixel(), 150);
    }
    EXPECT_EQ(Pixel(), 109);
    EXPECT_EQ(Steps(), 3);
    image.History().Undo();
    EXPECT_EQ(Pixel(), 107);
}

TEST_F(Preview, TheDialogShowsEachValueAtOnce)
{
    PreviewSession session(image, process);
    const WithDialogs<QDialog> user([&](QDialog& dialog) {
        auto* box = dialog.findChild<QDoubleSpinBox*>();
        auto* slider = dialog.findChild<QSlider*>();
        box->setValue(20);
        EXPECT_EQ(slider->value(), 70 / 5);
        slider->setValue(slider->maximum());
        EXPECT_EQ(box->value(), 50);
        box->setValue(33); // between two steps
        EXPECT_EQ(box->value(), 33);
        QTest::qWait(1);
        EXPECT_EQ(Pixel(), 133);
        dialog.accept();
    });
    EXPECT_TRUE(EditWithPreview(nullptr, "IDD_TEST", u"Add"_s, {{u"Value:"_s, -50, 50, &value, 5}}, session));
    EXPECT_EQ(value, 33);
}
