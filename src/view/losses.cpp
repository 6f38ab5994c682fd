/*
 * Gathers what the given views would lose and asks the user once about all of it. The text is
 * built anew at each call, so it follows what happens meanwhile.
 */
#include "view/losses.h"

#include "platform/glossan/glossan.h"
#include "platform/glossan/shortlist.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/messages.h"

#include <QPointer>

using namespace Qt::StringLiterals;

bool MayLose(Shell& shell, const QList<CScopeView*>& views, ViewEnd end)
{
    // A view deleted while the question is up becomes null here: it drops out of the text and
    // makes the answer false.
    const QList<QPointer<CScopeView>> open(views.begin(), views.end());
    const auto question = [&] {
        QList<CScopeView*> ending(open.begin(), open.end());
        ending.removeAll(nullptr);
        QStringList losses;
        for (const CScopeView* view : ending)
            losses << view->LossesBy(end, ending);
        if (losses.isEmpty()) return QString();
        losses = ShortList(losses);
        const bool goesOn = end == ViewEnd::Resized || end == ViewEnd::Restarted;
        losses << glossan_string(goesOn ? "ids_restartanyway" : "ids_closeanyway");
        return losses.join("\n\n"_L1); // each may take several lines
    };
    return question().isEmpty() || (AskWhile(shell.Window(), question) && !open.contains(nullptr));
}
