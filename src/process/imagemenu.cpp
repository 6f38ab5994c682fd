#include "process/imagemenu.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"

using namespace Qt::StringLiterals;

bool CanEditImage(const Target& target)
{
    return target.view->CanEditImage();
}

QString StepName(const char* text)
{
    return glossan_string(text).remove(u'&').remove(u"..."_s);
}

void AddImageCommands(CommandTable& table, std::initializer_list<ImageCommand> rows)
{
    for (const ImageCommand& row : rows)
        table.Add(Command{.id = {CommandOwner::View, row.number},
                          .text = row.text,
                          .menu = row.menu,
                          .order = row.order,
                          .windows = WindowKinds::Stills(),
                          .run = row.run,
                          .enabled = row.enabled,
                          .icon = row.icon,
                          .keys = row.key ? QList{QKeySequence(QString::fromLatin1(row.key))} : QList<QKeySequence>()});
}
