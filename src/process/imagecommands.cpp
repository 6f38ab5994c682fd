#include "process/register.h"

#include "base/text.h"
#include "image/adjust.h"
#include "image/dib.h"
#include "image/rotate.h"
#include "platform/glossan/glossan.h"
#include "process/imagemenu.h"
#include "process/previewdlg.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/icons.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

StillImage& ImageOf(const Target& target)
{
    return *target.view->Still();
}

bool CanEditColor(const Target& target)
{
    return CanEditImage(target) && DibIsColor(ImageOf(target).Image());
}

bool CanCrop(const Target& target)
{
    return CanEditImage(target) && target.view->SelectedPixels();
}

// Changes the image in front and names the step in its history.
using Edit = std::function<void(const Target& target, const QString& step)>;

Edit Apply(bool (*routine)(PackedDib&))
{
    return [=](const Target& target, const QString& step) { ImageOf(target).Edit(step, routine); };
}

// moved: where the points of an image of that size are afterwards.
Edit Turn(bool (*routine)(PackedDib&), QTransform (*moved)(QSize))
{
    return [=](const Target& target, const QString& step) {
        ImageOf(target).Edit(step, routine, moved(ImageOf(target).Size()));
    };
}

// The settings say how much of the darkest and the brightest is cut off.
Edit Stretch(bool (*routine)(PackedDib&, double, double), const IntSetting& low, const IntSetting& high)
{
    return [=](const Target& target, const QString& step) {
        const Profile& profile = target.shell.GetServices().profile;
        const double lowFraction = profile.Get(low) / 10000.0, highFraction = 1 - profile.Get(high) / 10000.0;
        ImageOf(target).Edit(step, [&](PackedDib& image) { return routine(image, lowFraction, highFraction); });
    };
}

void Crop(const Target& target, const QString& step)
{
    const QRect rect = *target.view->SelectedPixels();
    ImageOf(target).Edit(
        step, [&](PackedDib& image) { return DibCrop(image, rect); }, QTransform::fromTranslate(-rect.x(), -rect.y()));
}

void AdjustBrightness(const Target& target, const QString& step)
{
    PreviewSession session(target.shell, *target.view);
    if (EditWithPreview(target.shell.Window(), "IDD_ADJUSTBC", u"Adjust Brightness/Contrast"_s,
                        {{u"&Brightness:"_s, -150, 150}, {u"&Contrast:"_s, -200, 200}}, session,
                        [](const QList<double>& values) {
                            return InPlace([=](PackedDib& image) {
                                const bool brighter = DibBrightness(image, int(values[0]));
                                return DibContrast(image, int(values[1])) || brighter;
                            });
                        }))
        session.Apply(step);
}

void AdjustGamma(const Target& target, const QString& step)
{
    PreviewSession session(target.shell, *target.view);
    if (const auto gamma = EditWithPreview(target.shell.Window(), "IDD_GAMMA", u"Gamma Adjustment"_s,
                        {{u"&Gamma:"_s, 0.1, 3, 1, 0.1, 1}}, session, [](const QList<double>& values) {
                            return InPlace([=](PackedDib& image) { return DibGamma(image, values[0]); });
                        }))
        session.Apply(step + u": "_s + NumberToText(gamma->front(), 1));
}

// A submenu with a command for each colour.
std::function<void(QMenu&, const Target&)> ForEachChannel(const char* text, bool (*routine)(PackedDib&, ColorChannel))
{
    return [=](QMenu& menu, const Target& target) {
        const auto add = [&](ColorChannel channel, const char* name, const char* icon) {
            const QString step = StepName(text) + u": "_s + glossan_string(name);
            menu.addAction(ProgramIcon(icon), glossan_string(name), &menu, [=] {
                Guarded([&] { ImageOf(target).Edit(step, [&](PackedDib& image) { return routine(image, channel); }); });
            });
        };
        add(ColorChannel::Red, "ids_red", "colors-chromared");
        add(ColorChannel::Green, "ids_green", "colors-chromagreen");
        add(ColorChannel::Blue, "ids_blue", "colors-chromablue");
    };
}

} // namespace

void RegisterImageCommands(CommandTable& table)
{
    const struct {
        int number;
        const char* text;
        const char* menu;
        int order;
        const char* icon;
        const char* key;
        Edit edit;
        bool (*enabled)(const Target&) = CanEditImage;
    } rows[] = {
        {30902, "ids_crop", "image", 110, "transform-crop", "Ctrl+Shift+X", Crop, CanCrop},
        {30896, "ids_rotate90", "image.rotate", 100, "object-rotate-right", "Ctrl+R",
         Turn(DibRotate90, [](QSize size) { return QTransform(0, 1, -1, 0, size.height(), 0); })},
        {30898, "ids_rotate270", "image.rotate", 110, "object-rotate-left", "Ctrl+Shift+R",
         Turn(DibRotate270, [](QSize size) { return QTransform(0, -1, 1, 0, 0, size.width()); })},
        {30897, "ids_rotate180", "image.rotate", 120, nullptr, nullptr,
         Turn(DibRotate180, [](QSize size) { return QTransform(-1, 0, 0, -1, size.width(), size.height()); })},
        {30900, "ids_fliphorizontal", "image", 130, "object-flip-horizontal", nullptr,
         Turn(DibFlipHorizontal, [](QSize size) { return QTransform(-1, 0, 0, 1, size.width(), 0); })},
        {30901, "ids_flipvertical", "image", 140, "object-flip-vertical", nullptr,
         Turn(DibFlipVertical, [](QSize size) { return QTransform(1, 0, 0, -1, 0, size.height()); })},
        {30889, "ids_pdbcadj", "image.adjust", 100, "brightness-high", nullptr, AdjustBrightness},
        {30892, "ids_pdgammaadj", "image.adjust", 110, "adjustcurves", nullptr, AdjustGamma},
        {30885, "ids_autolevel", "image.adjust", 200, "adjustlevels", "Ctrl+Shift+L",
         Stretch(DibAutoLevel, ViewSettings::kLowLevel, ViewSettings::kHighLevel)},
        {30886, "ids_autocontrast", "image.adjust", 210, "contrast", "Ctrl+Alt+Shift+L",
         Stretch(DibAutoContrast, ViewSettings::kLowContrast, ViewSettings::kHighContrast)},
        {30895, "ids_invert", "image.adjust", 300, "invertimage", "Ctrl+I", Apply(DibInvert)},
        {30883, "ids_grayscale", "image.mode", 100, "color-mode-black-white", nullptr, Apply(DibToGray), CanEditColor},
    };
    for (const auto& row : rows)
        table.Add(
            Command{.id = {CommandOwner::View, row.number},
                    .text = row.text,
                    .menu = row.menu,
                    .order = row.order,
                    .windows = WindowKinds::Stills(),
                    .run = [text = row.text, edit = row.edit](const Target& target) { edit(target, StepName(text)); },
                    .enabled = row.enabled,
                    .icon = row.icon,
                    .keys = row.key ? QList{QKeySequence(QString::fromLatin1(row.key))} : QList<QKeySequence>()});

    const struct {
        int number;
        const char* text;
        int order;
        bool (*routine)(PackedDib&, ColorChannel);
    } colorRows[] = {{30894, "ids_extractcolor", 200, DibExtractColor},
                     {30893, "ids_filtercolor", 210, DibFilterColor}};
    for (const auto& row : colorRows)
        table.Add(Command{.id = {CommandOwner::View, row.number},
                          .text = row.text,
                          .menu = "image.mode",
                          .order = row.order,
                          .windows = WindowKinds::Stills(),
                          .enabled = CanEditColor,
                          .fill = ForEachChannel(row.text, row.routine)});
}
