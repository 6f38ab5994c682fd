#include "image/dib.h"
#include "image/samples.h"
#include "modal.h"
#include "platform/sebrinox/filters.h"
#include "process/enhancefilters.h"
#include "process/imagemenu.h"
#include "process/register.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"
#include "waituntil.h"

#include <QMessageBox>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

PackedDib Gray()
{
    PackedDib image(40, 30, 8);
    std::ranges::transform(Noise(40, 30, 8).Bytes().last(40 * 30), image.EditBits(),
                           [](uint8_t noise) { return uint8_t(100 + noise / 8); });
    return image;
}

class EnhanceCommands : public testing::Test {
protected:
    EnhanceCommands() { RegisterEnhanceCommands(table); }

    StillImage& RunOn(const PackedDib& image, const char* name)
    {
        CScopeView* view = shell.OpenImageWindow({.image = image});
        const Command* command = table.Find({CommandOwner::View, FindEnhanceFilter(name)->command});
        EXPECT_TRUE(::Run(*command, {shell, shell.ActiveWindow(), view}));
        return *view->Still();
    }

    static void SetSliders(QDialog& dialog, const QList<int>& values)
    {
        for (int i = 0; i < values.size(); ++i)
            dialog.findChild<QSlider*>(u"slider%1"_s.arg(i))->setValue(values[i]);
    }

    FakeShell shell;
    CommandTable table{false};
    Progress progress;
};

} // namespace

TEST_F(EnhanceCommands, OkGivesTheLibrarysResultForTheSliders)
{
    const PackedDib gray = Gray(), color = Noise(40, 30, 36);
    const struct {
        const char* name;
        PackedDib image;
        QList<int> sliders;
        PackedDib expected;
        QString step;
    } rows[] = {
        {"nlm", gray, {9, 4, 8}, dulex_nlm(gray, 9, 9, 5, 9, progress), u"Denoise"_s},
        {"nlm", gray, {1}, gray, u"Denoise"_s},
        {"bm3d", gray, {2, 4, 4}, dulex_bm3d(gray, 2, 8, 9, progress), u"BM3D"_s},
        {"llc", gray, {100}, dulex_llc(gray, 1, progress), u"Local Color Correction"_s},
        {"unsharp", color, {}, dulex_unsharp_mask(color, 1, 5, 1, progress), u"Sharpen"_s},
        {"smooth",
         color,
         {10, 100},
         dulex_edgepreservingsmooth(color, SmoothFilter::NormalizedConvolution, 10, 100, progress),
         u"Smooth"_s},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        const WithDialogs<CPreviewDlg> user([&](CPreviewDlg& dialog) {
            SetSliders(dialog, row.sliders);
            if (const auto radios = dialog.findChildren<QRadioButton*>(); !radios.isEmpty()) radios.last()->click();
            dialog.accept();
        });
        StillImage& still = RunOn(row.image, row.name);
        EXPECT_TRUE(SameImage(still.Image(), row.expected));
        EXPECT_EQ(still.History().Steps().back().label, row.step);
    }
}

TEST_F(EnhanceCommands, DefaultsPreviewsThemAndCancelRestoresTheImage)
{
    const WithDialogs<CPreviewDlg> user([&](CPreviewDlg& dialog) {
        auto* defaults = dialog.findChild<QPushButton*>(u"defaults"_s);
        EXPECT_FALSE(defaults->isEnabled());
        SetSliders(dialog, {20});
        defaults->click();
        EXPECT_TRUE(WaitUntil([&] { return !dialog.Session().IsBusy(); }));
        EXPECT_TRUE(
            SameImage(shell.ActiveWindow()->View()->Still()->Image(), dulex_nlm(Gray(), 5, 5, 7, 21, progress)));
        dialog.reject();
    });
    StillImage& still = RunOn(Gray(), "nlm");
    EXPECT_TRUE(SameImage(still.Image(), Gray()));
    EXPECT_EQ(still.History().Steps().size(), 1u);
}

TEST_F(EnhanceCommands, EveryFormatIsFilteredOrRefusedWithAdviceThatWorks)
{
    QString advice;
    const WithDialogs<QDialog> user([&](QDialog& dialog) {
        if (auto* preview = dynamic_cast<CPreviewDlg*>(&dialog)) preview->accept();
        if (auto* message = dynamic_cast<QMessageBox*>(&dialog)) {
            advice = message->text();
            message->accept();
        }
    });
    for (const EnhanceFilter& filter : EnhanceFilters())
        for (const int bitCount : {1, 4, 8, 12, 24, 32, 36}) {
            SCOPED_TRACE(testing::Message() << filter.name << ", " << bitCount << " bits");
            advice.clear();
            StillImage& still = RunOn(Noise(9, 7, bitCount), filter.name);
            EXPECT_EQ(still.History().Steps().size(), advice.isEmpty() ? 2u : 1u);
            if (advice.isEmpty()) continue;

            const Target target{shell, shell.ActiveWindow(), shell.ActiveWindow()->View()};
            const bool toGray = advice.contains(u"Gray Scale"_s);
            const bool isDeepGray = still.Image().Kind() == PixelKind::Gray16;
            if (bitCount != 24)
                ConvertDepth(target, advice.contains(u"of more bits to 8 bits"_s) && isDeepGray ? 8 : 24);
            if (toGray) still.Edit({}, DibToGray);
            advice.clear();
            ::Run(*table.Find({CommandOwner::View, filter.command}), target);
            EXPECT_EQ(advice, QString());
        }
    EXPECT_EQ(shell.failures, QStringList());
}
