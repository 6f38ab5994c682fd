/*
 * Composes a colour picture of three stains in three ways: from live frames, from 16-bit snaps,
 * and from live frames whose exposures a preset brings. The exposures in kStains are the key to
 * the checks: as they stand 1 to 2 to 3, the colours of one disc in the saved file tell whether
 * each channel got its own dye and exposure. A channel must not be added before a frame with its
 * settings has come, which Expose and WaitForPicture see to. Between the first way and the others
 * the program is quit and started again, so the presets have to last.
 */
#include "days/day.h"

#include "image/pixels.h"
#include "measure/units/calibration.h"
#include "platform/sarnix/presets.h"
#include "platform/sarnix/simulated/simulated.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

struct Stain {
    const char* dye;
    int milliseconds;
};
// ExpectStainedDisc expects the ratios 80 / 40 = 2 and 120 / 40 = 3, and Compose takes red for the
// last channel. New times or another order would have to be followed there.
constexpr Stain kStains[] = {{"DAPI", 40}, {"FITC", 80}, {"Texas Red", 120}}; // pure blue, green and red

// The simulated mono camera sees a large disc among bright points.
class FluorescenceDay : public Day {
protected:
    // In pixels of the binned frame, which is 768 wide.
    static constexpr QRect kDisc{380, 230, 40, 40};
    static constexpr double kSensorScale = 2e6;

    void OpenMonoCamera()
    {
        OpenCamera(u"Simulated astronomy camera"_s);
        Pick(Panel(u"Hardware Binning"_s), u"Number"_s, u"4"_s); // no preset changes the size of the frames
    }
    void WaitForPicture(int bits, int milliseconds)
    {
        WaitFor("a frame with these settings", [&] {
            CaptureInfo capture;
            const PackedDib frame = Live().Source().Copy(&capture);
            // Multiplied crosswise, so that no division rounds: 1/25 s is 40 ms, as 1 * 1000 == 25
            // * 40. The width rules out frames from before the binning.
            return frame.Width() == 768 && (ColorMax(frame) > 255) == (bits > 8) &&
                   capture.exposureNumerator * int64_t(1000) == capture.exposureDenominator * int64_t(milliseconds);
        });
    }

    void Expose(int bits, int milliseconds)
    {
        Press(Panel(u"Bit Depth"_s), u"%1 bits"_s.arg(bits));
        InDialog([&] { After<QPushButton>(Panel(u"Exposure and Gain"_s), u"Exposure Time"_s).click(); },
                 [&](QDialog& dialog) {
                     // The field is found by its place among the dialog's number fields, so this
                     // depends on their order.
                     dialog.findChildren<CNumEdit*>().at(1)->SetValue(milliseconds);
                     Press(dialog, u"OK"_s);
                 });
        WaitForPicture(bits, milliseconds);
    }

    static DialogWork Named(const QString& name)
    {
        return [name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            Press(dialog, u"OK"_s);
        };
    }

    // Does the work in the dialog, and saves the result once it has all three channels.
    SavedPicture Compose(const QString& file, const DialogWork& work)
    {
        Choose(u"Color Composite"_s, [&](QDialog& dialog) {
            // The result's window opens while the dialog is still up, so it is caught from within
            // the dialog's work.
            CScopeView& result = Opened([&] { work(dialog); });
            WaitFor("the last channel", [&] { // the brightest; the result follows a moment later
                const PixelValue disc = MeanOf(result.Source().Copy(), kDisc);
                // With all channels red stands to green as 120 to 80, or 1.5; until red is in, it
                // stays below the limit of 1.25.
                return disc.red > 1.25 * disc.green;
            });
            dialog.reject();
        });
        return SaveAs(file);
    }

    static void ExpectStainedDisc(const SavedPicture& composite, const char* which, int bitCount)
    {
        SCOPED_TRACE(which);
        const PixelValue disc = MeanOf(composite.image, kDisc);
        EXPECT_EQ(composite.image.BitCount(), bitCount);
        // A disc that is almost black would make the ratios below meaningless. With a maximum of
        // 255 blue has to exceed 12.
        EXPECT_GT(disc.blue, ColorMax(composite.image) / 20);
        EXPECT_NEAR(double(disc.green) / disc.blue, 2, 0.25);
        EXPECT_NEAR(double(disc.red) / disc.blue, 3, 0.35);
        // Binning by 4 leaves a quarter of the pixels to a metre: 2e6 / 4 = 5e5, which a double
        // holds exactly.
        EXPECT_EQ(composite.scale, kSensorScale / 4);
    }
};

} // namespace

TEST_F(FluorescenceDay, PresetsBringTheChannelsBackAfterARestart)
{
    const QString dyes = window->GetServices().paths.GetUserDataFilePath(u".dye"_s); // none lie beside a test program
    ASSERT_TRUE(QFile::copy(SourcePath("resources/orvalen.dye"), dyes));
    window->program->GetCalibration().Add({u"40X"_s, kSensorScale, u"µm"_s});
    OpenMonoCamera();
    Pick(Panel(u"Hardware Binning"_s), u"Method"_s, u"Mean"_s);
    // No stain uses 10 ms, so an old frame can't pass for one with a stain's exposure.
    Expose(8, 10);

    const auto captureEachDye = [&](QDialog& dialog) {
        for (const Stain& stain : kStains) {
            InDialog([&] { Press(dialog, u"Dye"_s); },
                     [&](QDialog& colors) {
                         Pick(colors, u"Dye"_s, QLatin1String(stain.dye));
                         Press(colors, u"OK"_s);
                     });
            // Opens a dialog while the composite's dialog is up; InDialog tells them apart by what
            // was open before.
            Expose(8, stain.milliseconds);
            Press(dialog, u"Add"_s);
        }
        InDialog([&] { PickFromMenu(dialog, u"Preset"_s, u"Save"_s); }, Named(u"Triple"_s));
    };
    ExpectStainedDisc(Compose(u"live.tif"_s, captureEachDye), "live", 24);

    Expose(16, kStains[0].milliseconds);
    InDialog([&] { Press(Panel(u"Presets"_s), u"Save"_s); }, Named(u"Fluorescence"_s));
    // Moves the camera away from the settings just saved, so that loading them later has something
    // to change.
    Expose(8, 10);

    Quit();
    EXPECT_TRUE(OpenSimulatedCamera(u"simulated-telescope"_s)->Query<ISarnixPresets>()->Records().empty())
        << "they are to come back from the disk";
    Start();
    OpenMonoCamera();
    QWidget& presets = Panel(u"Presets"_s);
    auto& list = *presets.findChild<QComboBox*>();
    list.setCurrentText(u"Fluorescence"_s);
    Press(presets, u"Load"_s);
    WaitForPicture(16, kStains[0].milliseconds);

    // All 16 bits are kept by composing snaps.
    for (const Stain& stain : kStains) {
        // The snap taken before is in front by now, and commands run for the window in front.
        ShowLive();
        Expose(16, stain.milliseconds);
        Opened([&] { Choose(u"Capture Image"_s); });
        EXPECT_EQ(SaveAs(QLatin1String(stain.dye) + u".tif"_s).image.BitCount(), 16);
    }
    // Nothing is added by hand here: with the three snaps open, picking the preset is the whole
    // work.
    const auto loadDyes = [](QDialog& dialog) { PickFromMenu(dialog, u"Preset"_s, u"Triple"_s); };
    ExpectStainedDisc(Compose(u"deep.tif"_s, loadDyes), "of snaps", 48);

    ShowLive();
    // Neither the depth nor the time of the last snap may remain, or the wait for the first stain
    // would prove little.
    Expose(8, 10);
    const auto captureByPreset = [&](QDialog& dialog) {
        loadDyes(dialog);
        for (const Stain& stain : kStains) {
            // The test sets no exposure in this loop. The preset has to bring the first one, and
            // each Add the one for the next dye.
            WaitForPicture(8, stain.milliseconds);
            Press(dialog, u"Add"_s);
        }
    };
    ExpectStainedDisc(Compose(u"again.tif"_s, captureByPreset), "by the preset", 24);
}
