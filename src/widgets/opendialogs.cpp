#include "widgets/opendialogs.h"

#include "base/failure.h"

#include <QApplication>
#include <QTimer>

bool IsDialogOpen()
{
    return QApplication::activeModalWidget() || QApplication::activePopupWidget();
}

void WhenNoDialogIsOpen(QObject* context, const std::function<bool()>& action)
{
    constexpr int kPollInterval = 100; // ms
    bool isDone = !IsDialogOpen();
    if (isDone) Guarded([&] { isDone = action(); }); // one that fails isn't tried again
    if (!isDone) QTimer::singleShot(kPollInterval, context, [=] { WhenNoDialogIsOpen(context, action); });
}
