#include "widgets/messages.h"

#include "platform/glossan/glossan.h"

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>
#include <QMessageBox>
#include <QPointer>
#include <QScopedValueRollback>
#include <QThread>
#include <QTimer>
#include <list>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {
// A message box with a text of our own: file names in it are never read as markup.
class Box : public QMessageBox {
public:
    Box(QWidget* parent, Icon icon, const QString& text, StandardButtons buttons)
        : QMessageBox(icon, QGuiApplication::applicationDisplayName(), text, buttons, parent)
    {
        setTextFormat(Qt::PlainText);
        setAttribute(Qt::WA_QuitOnClose, false); // the last window would take later questions with it
        glossan_dialog(this, "IDD_MESSAGE");
    }
};

QMessageBox::Icon IconOf(MessageKind kind)
{
    switch (kind) {
    case MessageKind::Warning:
        return QMessageBox::Warning;
    case MessageKind::Error:
        return QMessageBox::Critical;
    default:
        return QMessageBox::Information;
    }
}

// What the user has typed or chosen is refused with an information, lost or unreadable data is an error.
MessageKind KindOf(const Failure& failure)
{
    static constexpr struct {
        const char* key;
        MessageKind kind;
    } kKinds[] = {
        {"ids_calibratedlgmagnificationexists", MessageKind::Error},
        {"ids_dfcexportfail", MessageKind::Error},
        {"ids_dfcimportfail", MessageKind::Error},
        {"ids_errnullname", MessageKind::Information},
        {"ids_errordata", MessageKind::Error},
        {"ids_errorfile", MessageKind::Error},
        {"ids_errsamename", MessageKind::Information},
        {"ids_exptimeinvalid", MessageKind::Information},
        {"ids_exptimeoutofrange", MessageKind::Information},
        {"ids_fileisopen", MessageKind::Information},
        {"ids_filenofound", MessageKind::Information},
        {"ids_filenr", MessageKind::Information},
        {"ids_hdrfail", MessageKind::Error},
        {"ids_imagesizenotsame", MessageKind::Information},
        {"ids_integerinvalid", MessageKind::Information},
        {"ids_nametolong", MessageKind::Information},
        {"ids_only1layer", MessageKind::Error},
        {"ids_outofrange", MessageKind::Information},
        {"ids_removecurrent", MessageKind::Error},
        {"ids_roitosmall", MessageKind::Error},
        {"ids_sameluaerr", MessageKind::Information},
        {"ids_savefilefail3", MessageKind::Error},
        {"ids_stitchfail", MessageKind::Error},
        {"ids_unsupportformat", MessageKind::Information},
        {"ids_videoautofail", MessageKind::Information},
        {"ids_watermarkdlg24bit", MessageKind::Information},
    };
    const auto row = std::ranges::find_if(kKinds, [&](const auto& each) { return !qstrcmp(each.key, failure.Key()); });
    return row == std::end(kKinds) ? MessageKind::Warning : row->kind;
}

// Shows failures on the window's thread. What fails again while its message is open or waits is counted in that
// message. Failures of other threads come one after the other; a command's own appears at once.
class FailureMessages : public QObject {
public:
    static FailureMessages& Instance()
    {
        static auto* messages = new FailureMessages; // for good: threads may report until the very end
        return *messages;
    }

    FailureMessages()
    {
        m_pause.setSingleShot(true);
        m_pause.callOnTimeout([this] { QCoreApplication::postEvent(this, new QEvent(QEvent::User)); });
    }

    void SetParent(QWidget* parent)
    {
        m_parent = parent;
        m_hasWindow = parent;
    }
    void SetDelayed(bool delayed) { m_isDelayed = delayed; }

    void Report(const Failure& failure)
    {
        const Message message{FailureText(failure), KindOf(failure)};
        if (QThread::currentThread() == thread() && !m_isDelayed && !HasClosed()) {
            if (Count(message)) return;
            const auto added = m_messages.insert(m_messages.end(), message);
            if (!IsPaused(message)) Show(added);
            return;
        }
        {
            std::lock_guard lock(m_mutex);
            m_reported.push_back(message);
        }
        QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }

    // Those that are open may be minimized, or lie below the desktop's own question: they come up anew.
    void ShowAll()
    {
        if (HasClosed()) SetParent(nullptr);
        m_pause.stop();
        for (const Message& each : std::list(m_messages))
            if (each.box && each.box->isVisible()) {
                m_messages.push_front({each.text, each.kind, each.count});
                each.box->reject();
            }
        const QScopedValueRollback showing(m_showing, false);
        customEvent(nullptr);
    }

protected:
    void customEvent(QEvent*) override
    {
        std::list<Message> reported;
        {
            std::lock_guard lock(m_mutex);
            reported.swap(m_reported);
        }
        for (const Message& message : reported)
            if (!Count(message)) m_messages.push_back(message);
        if (m_showing || HasClosed()) return;
        m_showing = true;
        const auto waiting = [this] {
            return std::ranges::find_if(m_messages, [this](const auto& each) { return !each.box && !IsPaused(each); });
        };
        for (auto next = waiting(); next != m_messages.end(); next = waiting())
            Show(next);
        m_showing = false;
    }

private:
    struct Message {
        QString text;
        MessageKind kind;
        int count = 1;
        QMessageBox* box = nullptr; // while it is on the screen
    };

    static void ShowCount(const Message& message)
    {
        if (message.box && message.count > 1)
            message.box->setInformativeText(glossan_string("ids_failurerepeated", {QLocale().toString(message.count)}));
    }

    bool Count(const Message& message)
    {
        const auto same = std::ranges::find(m_messages, message.text, &Message::text);
        if (same == m_messages.end()) return false;
        ++same->count;
        ShowCount(*same);
        return true;
    }

    void Show(std::list<Message>::iterator message)
    {
        QWidget* dialog = QApplication::activeModalWidget();
        const QPointer<QWidget> active = QApplication::activeWindow(); // a modeless dialog may close meanwhile
        Box box(dialog ? dialog : m_parent.data(), IconOf(message->kind), message->text, QMessageBox::Ok);
        message->box = &box;
        ShowCount(*message);
        box.exec();
        if (message->count >= kStream) {
            m_paused = message->text;
            m_pause.start(kPause);
        }
        m_messages.erase(message);
        if (active && active->isVisible()) active->activateWindow(); // what was refused can be corrected at once
    }

    // Qt takes back the end of the program when another window is shown, and the next start would wait for the user. So
    // what fails then is told by ShowAll.
    bool HasClosed() const { return m_hasWindow && !(m_parent && m_parent->isVisible()); }

    // What fails with every frame would be back at once, and the user could never end it.
    bool IsPaused(const Message& message) const { return m_pause.isActive() && message.text == m_paused; }
    static constexpr int kStream = 10; // failures while their message was open
    static constexpr std::chrono::seconds kPause{10};
    QString m_paused;
    QTimer m_pause;

    QPointer<QWidget> m_parent;
    bool m_hasWindow = false; // also once that is gone
    bool m_isDelayed = false;
    std::list<Message> m_messages;
    bool m_showing = false; // those of other threads
    std::mutex m_mutex;
    std::list<Message> m_reported; // by other threads, or delayed
};
} // namespace

void ShowMessage(QWidget* parent, const QString& text, MessageKind kind)
{
    Box(parent, IconOf(kind), text, QMessageBox::Ok).exec();
}

bool AskYesNo(QWidget* parent, const QString& question, DefaultAnswer answer)
{
    Box box(parent, QMessageBox::Question, question, QMessageBox::Yes | QMessageBox::No);
    box.setDefaultButton(answer == DefaultAnswer::Yes ? QMessageBox::Yes : QMessageBox::No);
    return box.exec() == QMessageBox::Yes;
}

bool AskWhile(QWidget* parent, const std::function<QString()>& question)
{
    constexpr std::chrono::milliseconds kPollInterval(200);
    Box box(parent, QMessageBox::Question, question(), QMessageBox::Yes | QMessageBox::No);
    box.setDefaultButton(QMessageBox::No);
    QTimer watch;
    watch.callOnTimeout([&] {
        const QString text = question();
        if (text.isEmpty()) return box.reject();
        if (text != box.text()) box.setText(text);
    });
    watch.start(kPollInterval);
    return box.exec() == QMessageBox::Yes;
}

bool AskForFirst(QWidget* parent, const QString& question, const QString& first, const QString& second)
{
    Box box(parent, QMessageBox::Question, question, QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    box.setDefaultButton(QMessageBox::Yes);
    box.button(QMessageBox::Yes)->setText(first);
    box.button(QMessageBox::No)->setText(second);
    const int answer = box.exec();
    if (answer != QMessageBox::Yes && answer != QMessageBox::No) throw Cancelled(); // also where the program ends
    return answer == QMessageBox::Yes;
}

SaveAnswer AskToSave(QWidget* parent, const QString& question)
{
    Box box(parent, QMessageBox::Question, question, QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel);
    box.setDefaultButton(QMessageBox::Save);
    box.button(QMessageBox::Discard)->setText(glossan_dlgtext("IDD_MESSAGE", u"&Don't Save"_s));
    switch (box.exec()) {
    case QMessageBox::Save:
        return SaveAnswer::Save;
    case QMessageBox::Discard:
        return SaveAnswer::Discard;
    default:
        return SaveAnswer::Cancel;
    }
}

QString FailureText(const Failure& failure)
{
    if (!glossan_has(failure.Key())) return QString::fromUtf8(failure.what()); // better than an empty message
    QString text = glossan_string(failure.Key(), failure.Arguments());
    if (!failure.Detail().isEmpty()) text += u"\n\n"_s + failure.Detail();
    return text;
}

void InstallFailureMessages(QWidget* parent)
{
    FailureMessages::Instance().SetDelayed(false);
    FailureMessages::Instance().SetParent(parent);
    SetFailureReporter([](const Failure& failure) { FailureMessages::Instance().Report(failure); });
}

void DelayFailureMessages()
{
    InstallFailureMessages(nullptr);
    FailureMessages::Instance().SetDelayed(true);
}

void ShowAllFailures()
{
    FailureMessages::Instance().ShowAll();
}
