#pragma once

#include <QString>
#include <QStringList>
#include <functional>

class QMenu;
class QWidget;

// The program's texts. English texts lie in lang/en, one file for each folder of the source; another language has a
// folder of its own beside it. A text is found by its key, what stands in a dialog by the dialog's name and the
// English words.

// Reads the texts of a language from a folder. "auto" takes the system's language; where a language or a text is
// missing, English stands in. Called at start-up, before any window.
void glossan_init(const QString& folder, const QString& language);

QStringList glossan_list();                    // the languages that the folder holds
QString glossan_name(const QString& language); // what a language calls itself

// The text of an "ids_" key, with the arguments in its places. Any thread. An unknown key gives an empty text and a
// warning in the log. The first argument that is a whole number chooses the plural form: "ids_key.one" has the text for
// numbers that the rules of the language call "one", and the key itself that for all without a form of their own.
QString glossan_string(const char* key, const QStringList& arguments = {});
bool glossan_has(const char* key);

// Translate the titles, labels, buttons, tabs and tips of a dialog or a menu in place. Called once, after the widgets
// exist and before they are shown.
void glossan_dialog(QWidget* dialog, const char* name);
QString glossan_dlgtext(const char* name, const QString& english);
void glossan_menu(QMenu* menu);
QString glossan_menutext(const QString& english);

// Hears of every text that is looked up, by its section and its key or English words, and gives what is shown in its
// place. Tests use it to list the texts and to make up a language; it is set before any window, or taken away by {}.
using TextListener = std::function<QString(const QString& section, const QString& key, const QString& text)>;
void glossan_listen(TextListener listener);
