#pragma once

#include "image/convert.h"
#include "modal.h"
#include "programuser.h"

#include <QMessageBox>
#include <deque>

// A day of work is one test that uses the whole program as its user does: commands by their words in the menus,
// controls by their labels. Texts are given without the & and without the dots or the colon at their end. A step that
// can't be done throws, which ends the day there.

// The button with this text or name, and the first control of this kind after a label. Both must be shown.
QAbstractButton& ButtonIn(const QWidget& parent, const QString& text);
QWidget& ControlAfter(const QWidget& parent, const QString& label, const QMetaObject& kind);
template <class Control> Control& After(const QWidget& parent, const QString& label)
{
    return static_cast<Control&>(ControlAfter(parent, label, Control::staticMetaObject));
}

void Press(const QWidget& parent, const QString& button); // once it is enabled
void Type(const QWidget& parent, const QString& label, const QString& text);
void Pick(const QWidget& parent, const QString& label, const QString& entry); // of a drop-down list, by its beginning
void PickTab(const QWidget& parent, const QString& title);
void PickFromMenu(const QWidget& parent, const QString& button, const QString& item); // of a button with a menu

// Does the action and works in the dialog that it opens, modal or not. The work has to close the dialog.
using DialogWork = std::function<void(QDialog&)>;
void InDialog(const std::function<void()>& action, const DialogWork& work);

DialogWork EnterFile(const QString& path); // for a file dialog

// What another program, or the next day, finds in an image file.
struct SavedPicture {
    explicit SavedPicture(const QString& path);
    PackedDib image;
    ImageInfo info;
    double scale; // pixels per metre
};

PixelValue MeanOf(const PackedDib& image, const QRect& area); // in the image's own range

// Starts with empty settings. A failure or a message that the day doesn't expect fails it.
class Day : public testing::Test, protected ProgramUser {
protected:
    explicit Day(bool astronomy = false);
    void TearDown() override;

    void Quit();
    void Start(bool withAccounts = false); // with them, the login comes first

    // Runs the command for the window in front, once it is enabled. menu: its name in the table, where a text is in
    // several.
    void Choose(const QString& command, const char* menu = nullptr);
    void Choose(const QString& command, const DialogWork& work);
    void WillAnswer(QMessageBox::StandardButton button) { m_answers.push_back(button); } // the next message
    CScopeView& Opened(const std::function<void()>& action); // the window that it opens, sooner or later

    void OpenCamera(const QString& name);               // from the list in the pane
    void PlugIn(std::shared_ptr<ISarnixCamera> camera); // and open it: one of the test's own
    void ShowLive();

    double Calibrate();               // the live picture, as "50X"; gives the pixels in a metre
    void DrawLine(const QRect& line); // a horizontal one, into the window in front

    QString File(const QString& name = {}) const { return m_files.filePath(name); }
    QStringList Files(const QString& pattern) const; // paths, by name; also those in folders
    SavedPicture SaveAs(const QString& name);        // the window in front
    CScopeView& Open(const QString& path);

    QTemporaryDir home; // of the settings and the user's data

private:
    void OnMessage(QMessageBox& box);

    const bool m_astronomy;
    QTemporaryDir m_files;
    std::shared_ptr<ISarnixCamera> m_pluggedIn;
    std::deque<QMessageBox::StandardButton> m_answers;
    WithDialogs<QMessageBox> m_messages{[this](QMessageBox& box) { OnMessage(box); }};
};
