#include "process/register.h"

#include "base/text.h"
#include "image/adjust.h"
#include "image/dib.h"
#include "image/rotate.h"
#include "platform/glossan/glossan.h"
#include "process/preview.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"
#include "widgets/icons.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

StillImage& ImageOf(const Target& target)
{
    return *target.view->Still();
}

bool CanEdit(const Target& target)
{
    return target.view->CanEditImage();
}

bool CanEditColor(const Target& target)
{
    return CanEdit(target) && DibIsColor(ImageOf(target).Image());
}

bool CanCrop(const Target& target)
{
    return CanEdit(target) && target.view->SelectedPixels();
}

// Steps of the history are named like their commands.
QString StepName(const char* text)
{
    return glossan_string(text).remove(u'&').remove(u"..."_s);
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
    double brightness = 0, contrast = 0;
    PreviewSession preview(ImageOf(target), [&](PackedDib& image) {
        const bool brighter = DibBrightness(image, int(brightness));
        return DibContrast(image, int(contrast)) || brighter;
    });
    if (EditWithPreview(target.shell.Window(), "IDD_ADJUSTBC", u"Adjust Brightness/Contrast"_s,
                        {{u"&Brightness:"_s, -150, 150, &brightness}, {u"&Contrast:"_s, -200, 200, &contrast}},
                        preview))
        preview.Apply(step);
}

void AdjustGamma(const Target& target, const QString& step)
{
    double gamma = 1;
    PreviewSession preview(ImageOf(target), [&](PackedDib& image) { return DibGamma(image, gamma); });
    if (EditWithPreview(target.shell.Window(), "IDD_GAMMA", u"Gamma Adjustment"_s,
                        {{u"&Gamma:"_s, 0.1, 3, &gamma, 0.1, 1}}, preview))
        preview.Apply(step + u": "_s + NumberToText(gamma, 1));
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
        bool (*enabled)(const Target&) = CanEdit;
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
        {30883, "ids_grayscale", "image.color", 100, "color-mode-black-white", nullptr, Apply(DibToGray), CanEditColor},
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
                          .menu = "image.color",
                          .order = row.order,
                          .windows = WindowKinds::Stills(),
                          .enabled = CanEditColor,
                          .fill = ForEachChannel(row.text, row.routine)});
}
