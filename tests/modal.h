#pragma once

#include <QApplication>
#include <QTimer>
#include <functional>

// Works the modal dialogs of one kind that come up while a test waits inside the function that opens them. The work has
// to close its dialog.
template <class Dialog> class WithDialogs {
public:
    explicit WithDialogs(std::function<void(Dialog&)> work)
    {
        m_timer.callOnTimeout([work = std::move(work)] {
            if (auto* dialog = dynamic_cast<Dialog*>(QApplication::activeModalWidget())) work(*dialog);
        });
        m_timer.start(1);
    }

private:
    QTimer m_timer;
};
