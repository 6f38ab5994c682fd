/*
 * Enters the one-step image commands, from crop and rotations to levels and grayscale, into the
 * command table. Each row pairs its menu data with an Edit, which is Crop itself or made by
 * Apply() or Stretch(), and which hands a routine to EditImage. Where points move, the Edit also
 * passes a transform from old to new image coordinates. The loop at the end turns the rows into
 * commands.
 */
#include "process/register.h"

#include "image/dib.h"
#include "image/rotate.h"
#include "platform/glossan/glossan.h"
#include "process/imagemenu.h"
#include "process/preview.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/stillimage.h"

namespace {

bool CanCrop(const Target& target)
{
    // Crop() dereferences the selection untested and so depends on this.
    return CanEditImage(target) && target.view->SelectedPixels();
}

// Changes the image in front and names the step in its history.
using Edit = std::function<void(const Target& target, const QString& step)>;

QTransform Stays(QSize)
{
    return {};
}

// moved: where the points of an image of that size are afterwards.
Edit Apply(bool (*routine)(PackedDib&), QTransform (*moved)(QSize) = Stays)
{
    // The size is taken before EditImage runs, so moved gets that of the old image.
    return [=](const Target& target, const QString& step) {
        EditImage(target.shell, *target.view, step, InPlace(routine), moved(target.view->Still()->Size()));
    };
}

// The settings say how much of the darkest and the brightest is cut off.
Edit Stretch(bool (*routine)(PackedDib&, double, double), const IntSetting& low, const IntSetting& high)
{
    return [=](const Target& target, const QString& step) {
        const Profile& profile = target.shell.GetServices().profile;
        // The settings count in ten-thousandths: 50 and 50 become 0.005 and 0.995. They are read
        // at each run, so a changed setting holds from the next use on.
        const double lowFraction = profile.Get(low) / 10000.0, highFraction = 1 - profile.Get(high) / 10000.0;
        EditImage(target.shell, *target.view, step,
                  InPlace([=](PackedDib& image) { return routine(image, lowFraction, highFraction); }));
    };
}

void Crop(const Target& target, const QString& step)
{
    // The corner of the selection becomes the origin: with rect at (30, 20), the point (35, 28)
    // goes to (5, 8).
    const QRect rect = *target.view->SelectedPixels();
    EditImage(target.shell, *target.view, step, InPlace([=](PackedDib& image) { return DibCrop(image, rect); }),
              QTransform::fromTranslate(-rect.x(), -rect.y()));
}

} // namespace

void RegisterImageCommands(CommandTable& table)
{
    // QTransform takes m11, m12, m21, m22, dx, dy and gives x' = m11 * x + m21 * y + dx and y' =
    // m12 * x + m22 * y + dy. In a 400 x 300 image the turn by 90 degrees takes (0, 0) to (300, 0)
    // and (0, 300) to (0, 0).
    const struct {
        int number;
        const char* text;
        const char* menu;
        int order;
        const char* icon;
        const char* key;
        Edit edit;
        bool (*enabled)(const Target&) = CanEditImage;
        const char* whyNot = nullptr; // the key of what is said where it is disabled
    } rows[] = {
        {30902, "ids_crop", "image", 110, "transform-crop", "Ctrl+Shift+X", Crop, CanCrop, "ids_cropneedspart"},
        {30896, "ids_rotate90", "image.rotate", 100, "object-rotate-right", "Ctrl+R",
         Apply(DibRotate90, [](QSize size) { return QTransform(0, 1, -1, 0, size.height(), 0); })},
        {30898, "ids_rotate270", "image.rotate", 110, "object-rotate-left", "Ctrl+Shift+R",
         Apply(DibRotate270, [](QSize size) { return QTransform(0, -1, 1, 0, 0, size.width()); })},
        {30897, "ids_rotate180", "image.rotate", 120, nullptr, nullptr,
         Apply(DibRotate180, [](QSize size) { return QTransform(-1, 0, 0, -1, size.width(), size.height()); })},
        {30900, "ids_fliphorizontal", "image", 130, "object-flip-horizontal", nullptr,
         Apply(DibFlipHorizontal, [](QSize size) { return QTransform(-1, 0, 0, 1, size.width(), 0); })},
        {30901, "ids_flipvertical", "image", 140, "object-flip-vertical", nullptr,
         Apply(DibFlipVertical, [](QSize size) { return QTransform(1, 0, 0, -1, 0, size.height()); })},
        {30885, "ids_autolevel", "image.adjust", 200, nullptr, "Ctrl+Shift+L",
         Stretch(DibAutoLevel, ViewSettings::kLowLevel, ViewSettings::kHighLevel)},
        {30886, "ids_autocontrast", "image.adjust", 210, "contrast", "Ctrl+Alt+Shift+L",
         Stretch(DibAutoContrast, ViewSettings::kLowContrast, ViewSettings::kHighContrast)},
        {30895, "ids_invert", "image.adjust", 300, "invertimage", "Ctrl+I", Apply(DibInvert)},
        {30883, "ids_grayscale", "image.mode", 100, "color-mode-black-white", nullptr, Apply(DibToGray), CanEditColor,
         "ids_graynow"},
    };
    for (const auto& row : rows) {
        // The functions outlive rows, so they copy what they need instead of referring to the row.
        const auto run = [text = row.text, edit = row.edit](const Target& target) { edit(target, StepName(text)); };
        const auto hint = [enabled = row.enabled, key = row.whyNot](const Target& target) {
            return enabled(target) ? QString() : glossan_string(key);
        };
        // A row without whyNot gets an empty function, as hint would look up a null key.
        AddImageCommands(table, {{row.number, row.text, row.menu, row.order, run, row.icon, row.key, row.enabled,
                                  row.whyNot ? hint : std::function<QString(const Target&)>()}});
    }
}
