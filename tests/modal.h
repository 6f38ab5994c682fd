#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QTimer>
#include <functional>
#include <gtest/gtest.h>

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

// Clicks the button with this object name.
inline void PressButton(const QWidget& parent, const char* name)
{
    auto* button = parent.findChild<QAbstractButton*>(QLatin1String(name));
    ASSERT_TRUE(button && button->isEnabled()) << name;
    button->click();
}

// Answers the file dialogs that come up with this path.
inline WithDialogs<QFileDialog> ChooseFile(const QString& path)
{
    return WithDialogs<QFileDialog>([path](QFileDialog& dialog) {
        dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(path);
        static_cast<QDialog&>(dialog).accept();
    });
}

// Runs the calls that are queued, and those that they queue in turn.
inline void ProcessPostedEvents()
{
    for (int round = 0; round < 5; ++round) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}
