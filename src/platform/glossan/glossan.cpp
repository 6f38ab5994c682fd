#include "platform/glossan/glossan.h"

#include "base/text.h"

#include <QAction>
#include <QDebug>
#include <QDir>
#include <QFile>
#include <QHash>
#include <QLocale>
#include <QMenu>
#include <QTabBar>
#include <mutex>
#include <shared_mutex>

using namespace Qt::StringLiterals;

namespace {
// Texts by section: the keys stand in the one without a name, menus in "menu", a dialog's words in one of its name.
using Section = QHash<QString, QString>;
using Sections = QHash<QString, Section>;

struct Texts {
    QString folder;
    QString language = u"en"_s;
    Sections sections;
};

const QString kMenu = u"menu"_s;

std::shared_mutex textsMutex;
Texts texts;

// A written \n is a line break, \\ a backslash.
QString Unescaped(QStringView written)
{
    QString text;
    for (qsizetype i = 0; i < written.size(); ++i) {
        const QChar next = i + 1 < written.size() ? written[i + 1] : QChar();
        const bool escaped = written[i] == u'\\' && (next == u'n' || next == u'\\');
        text += !escaped ? written[i] : next == u'n' ? u'\n' : next;
        i += escaped;
    }
    return text;
}

void ReadFile(const QString& path, Sections& sections)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        qWarning("Can't read the texts in %s: %s", qPrintable(path), qPrintable(file.errorString()));
        return;
    }
    const QString content = QString::fromUtf8(file.readAll());
    Section* section = &sections[QString()];
    for (QStringView line : QStringView(content).split(u'\n')) {
        line = line.trimmed();
        if (line.isEmpty() || line.startsWith(u'#')) continue;
        if (line.startsWith(u'[') && line.endsWith(u']')) {
            section = &sections[line.mid(1, line.size() - 2).toString()];
            continue;
        }
        const qsizetype equals = line.indexOf(" = "_L1);
        if (equals > 0)
            section->insert(Unescaped(line.left(equals).trimmed()), Unescaped(line.mid(equals + 3).trimmed()));
        else
            qWarning("%s: not a text: %s", qPrintable(path), qPrintable(line.toString()));
    }
}

// Adds the texts of a language to the sections; texts that are there already are replaced.
void ReadLanguage(const QString& folder, const QString& language, Sections& sections)
{
    const QDir files(folder + u'/' + language);
    for (const QString& name : files.entryList({u"*.txt"_s}, QDir::Files, QDir::Name))
        ReadFile(files.filePath(name), sections);
}

QString Folder()
{
    std::shared_lock lock(textsMutex);
    return texts.folder;
}

QStringList LanguagesIn(const QString& folder)
{
    return folder.isEmpty() ? QStringList() : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
}

// The folder's language that serves the first of the wishes it can: "de-AT" is served by "de" too. Wishes may come
// from a setting, so only names that the folder lists ever become part of a path.
QString ChooseLanguage(const QStringList& offered, const QStringList& wishes)
{
    for (QString wish : wishes) {
        wish.replace(u'_', u'-');
        for (; !wish.isEmpty(); wish.truncate(std::max<qsizetype>(wish.lastIndexOf(u'-'), 0)))
            for (const QString& language : offered)
                if (QString(language).replace(u'_', u'-').compare(wish, Qt::CaseInsensitive) == 0) return language;
    }
    return u"en"_s;
}

QString Translated(const QString& section, const QString& english)
{
    std::shared_lock lock(textsMutex);
    const auto found = texts.sections.constFind(section);
    return found == texts.sections.constEnd() ? english : found->value(english, english);
}

// What a widget shows of its own: the properties that hold it, by class.
constexpr struct {
    const char* widget;
    const char* property;
} kTextProperties[] = {
    {"QWidget", "windowTitle"},  {"QWidget", "toolTip"}, {"QLabel", "text"},
    {"QAbstractButton", "text"}, {"QGroupBox", "title"}, {"QLineEdit", "placeholderText"},
};

void TranslateWidget(QWidget* widget, const QString& section)
{
    for (const auto& row : kTextProperties) {
        if (!widget->inherits(row.widget)) continue;
        const QString english = widget->property(row.property).toString();
        const QString translated = Translated(section, english);
        if (translated != english) widget->setProperty(row.property, translated);
    }
    if (auto* tabs = qobject_cast<QTabBar*>(widget))
        for (int i = 0; i < tabs->count(); ++i) {
            tabs->setTabText(i, Translated(section, tabs->tabText(i)));
            tabs->setTabToolTip(i, Translated(section, tabs->tabToolTip(i)));
        }
}
} // namespace

void glossan_init(const QString& folder, const QString& language)
{
    Texts read{folder};
    const bool automatic = language.isEmpty() || language == "auto"_L1;
    read.language =
        ChooseLanguage(LanguagesIn(folder), automatic ? QLocale::system().uiLanguages() : QStringList(language));
    ReadLanguage(folder, u"en"_s, read.sections);
    if (read.language != "en"_L1) ReadLanguage(folder, read.language, read.sections);
    std::unique_lock lock(textsMutex);
    texts = std::move(read);
}

QString glossan_current()
{
    std::shared_lock lock(textsMutex);
    return texts.language;
}

QStringList glossan_list()
{
    return LanguagesIn(Folder());
}

QString glossan_name(const QString& language)
{
    Sections sections;
    if (glossan_list().contains(language)) ReadLanguage(Folder(), language, sections);
    const QString own = sections.value({}).value(u"language"_s);
    return own.isEmpty() ? QLocale(language).nativeLanguageName() : own;
}

QString glossan_string(const char* key, const QStringList& arguments)
{
    QString text;
    {
        std::shared_lock lock(textsMutex);
        text = texts.sections.value({}).value(QLatin1String(key));
    }
    if (text.isEmpty()) qWarning("No text for %s", key);
    return arguments.isEmpty() ? text : FillPlaces(text, arguments);
}

bool glossan_has(const char* key)
{
    std::shared_lock lock(textsMutex);
    return texts.sections.value({}).contains(QLatin1String(key));
}

void glossan_dialog(QWidget* dialog, const char* name)
{
    const QString section = QLatin1String(name);
    TranslateWidget(dialog, section);
    for (QWidget* child : dialog->findChildren<QWidget*>())
        TranslateWidget(child, section);
}

QString glossan_dlgtext(const char* name, const QString& english)
{
    return Translated(QLatin1String(name), english);
}

void glossan_menu(QMenu* menu)
{
    for (QAction* action : menu->actions()) {
        action->setText(glossan_menutext(action->text()));
        if (action->menu()) glossan_menu(action->menu());
    }
}

QString glossan_menutext(const QString& english)
{
    return Translated(kMenu, english);
}
