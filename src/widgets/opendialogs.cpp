#include "widgets/opendialogs.h"

#include "base/failure.h"

#include <QApplication>
#include <QTimer>

void WhenNoDialogIsOpen(QObject* context, const std::function<bool()>& action)
{
    constexpr int kPollInterval = 100; // ms
    bool isDone = !QApplication::activeModalWidget() && !QApplication::activePopupWidget();
    if (isDone) Guarded([&] { isDone = action(); }); // one that fails isn't tried again
    if (!isDone) QTimer::singleShot(kPollInterval, context, [=] { WhenNoDialogIsOpen(context, action); });
}
