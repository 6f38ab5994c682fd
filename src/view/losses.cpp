#include "view/losses.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/messages.h"

#include <QPointer>

bool MayLose(Shell& shell, const QList<CScopeView*>& views, ViewEnd end)
{
    const QList<QPointer<CScopeView>> open(views.begin(), views.end());
    const auto question = [&] {
        QStringList losses;
        for (const QPointer<CScopeView>& view : open)
            if (view) losses << view->LossesBy(end);
        if (losses.isEmpty()) return QString();
        losses << glossan_string(end == ViewEnd::Restarted ? "ids_restartanyway" : "ids_closeanyway");
        return losses.join(u'\n');
    };
    return question().isEmpty() || (AskWhile(shell.Window(), question) && !open.contains(nullptr));
}
