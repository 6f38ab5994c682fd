/*
 * Holds what the commands for a still image have in common: the tests for enabling them, a check
 * of the image's format, the step names and the entry into the command table. AddImageCommands()
 * wraps each row's own hint in HintOf(), so that a locked image is named as the reason first.
 */
#include "process/imagemenu.h"

#include "image/convert.h"
#include "image/dib.h"
#include "image/quantize.h"
#include "platform/glossan/glossan.h"
#include "process/preview.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/messages.h"

using namespace Qt::StringLiterals;

bool CanEditImage(const Target& target)
{
    return target.view->CanEditImage();
}

bool CanEditColor(const Target& target)
{
    return CanEditImage(target) && DibIsColor(target.view->Still()->Image());
}

bool AcceptsImage(const Target& target, const AcceptedImages& accepted)
{
    if (accepted.test(target.view->Still()->Image())) return true;
    ShowMessage(target.shell.Window(), glossan_string("ids_unsupportformat") + u'\n' + glossan_string(accepted.text));
    return false;
}

void ConvertDepth(const Target& target, int bits)
{
    EditImage(target.shell, *target.view, glossan_string("ids_pdcolorquantize", {QString::number(bits)}),
              [bits](const PackedDib& image, Progress& progress) {
                  // What the quantiser can't take is brought to 8 bits a channel first.
                  PackedDib result = image.Kind() == PixelKind::Bgrx32 ? ExpandDibTo24(image) : WithEightBits(image);
                  DibColorQuantize(result, bits, progress);
                  return result;
              });
}

QString StepName(const char* text, const QString& values)
{
    // A text "&Rotate..." with the value 45 gives "Rotate: 45".
    const QString name = glossan_string(text).remove(u'&').remove(u"..."_s);
    return values.isEmpty() ? name : name + u": "_s + values;
}

// Why a command is disabled.
static QString HintOf(const ImageCommand& row, const Target& target)
{
    // The view is tested before it is used, as a target may come without one. A row's own hint
    // therefore runs only on a still that can be edited.
    const bool isStill = target.view && target.window->Kind() == WindowKind::Image && target.view->HasImage();
    if (isStill && !CanEditImage(target)) return glossan_string("ids_imagelocked");
    // An empty std::function would throw when called.
    return isStill && row.hint ? row.hint(target) : QString();
}

void AddImageCommands(CommandTable& table, std::initializer_list<ImageCommand> rows)
{
    // bind_front copies the row, which the hint needs because the list ends with the call. A null
    // key becomes an empty list of shortcuts.
    for (const ImageCommand& row : rows)
        table.Add(Command{.id = {CommandOwner::View, row.number},
                          .text = row.text,
                          .menu = row.menu,
                          .order = row.order,
                          .windows = WindowKinds::Stills(),
                          .run = row.run,
                          .enabled = row.enabled,
                          .icon = row.icon,
                          .keys = row.key ? QList{QKeySequence(QString::fromLatin1(row.key))} : QList<QKeySequence>(),
                          .hint = std::bind_front(HintOf, row)});
}
