#include "platform/glossan/glossan.h"

#include "base/text.h"

#include <QAction>
#include <QDebug>
#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QHash>
#include <QLibraryInfo>
#include <QLocale>
#include <QMenu>
#include <QTabBar>
#include <QTranslator>
#include <mutex>
#include <shared_mutex>
#include <unicode/plurrule.h>

using namespace Qt::StringLiterals;

namespace {
// Texts by section: the keys stand in the one without a name, menus in "menu", a dialog's words in one of its name.
using Section = QHash<QString, QString>;
using Sections = QHash<QString, Section>;

struct Language {
    QString name = u"en"_s;
    Sections sections;
    std::shared_ptr<const icu::PluralRules> plurals;
};

struct Texts {
    QString folder;
    Language own, english; // the second has what the first lacks
};

const QString kMenu = u"menu"_s;
const QString kQt = u"Qt"_s;

std::shared_mutex textsMutex;
Texts texts;
TextListener textListener;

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

Language ReadLanguage(const QString& folder, const QString& name)
{
    Language language{name};
    const QDir files(folder + u'/' + name);
    QStringList names = files.entryList({u"*.txt"_s}, QDir::Files, QDir::Name);
    std::ranges::stable_partition(names, [](const QString& file) { return file == "dialogs.txt"_L1; });
    for (const QString& file : names) // the later ones override the plain list of words
        ReadFile(files.filePath(file), language.sections);
    UErrorCode error = U_ZERO_ERROR;
    language.plurals.reset(icu::PluralRules::forLocale(icu::Locale(name.toLatin1()), error));
    return language;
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

// Under the lock.
const Language& LanguageWith(const QString& section, const QString& key)
{
    return texts.own.sections.value(section).contains(key) ? texts.own : texts.english;
}

std::optional<qint64> FirstCount(const QStringList& arguments)
{
    for (const QString& argument : arguments) {
        bool isWhole = false;
        qint64 count = argument.toLongLong(&isWhole);
        if (!isWhole) count = QLocale().toLongLong(argument, &isWhole);
        if (isWhole) return count;
    }
    return {};
}

// "ids_key.few" has the text for numbers that the language's rules call "few", and so on.
QString PluralKey(const Language& language, const QString& key, qint64 count)
{
    const icu::UnicodeString form = language.plurals->select(double(count));
    return key + u'.' + QStringView(form.getBuffer(), form.length()).toString();
}

// The text of a key, with a count in its plural form, or else the given one.
QString Find(const QString& section, const QString& key, const QString& otherwise, std::optional<qint64> count = {})
{
    std::shared_lock lock(textsMutex);
    const Language& language = LanguageWith(section, key);
    const Section found = language.sections.value(section);
    QString text = found.value(key, otherwise);
    if (count && language.plurals) text = found.value(PluralKey(language, key, *count), text);
    return textListener ? textListener(section, key, text) : text;
}

QString Translated(const QString& section, const QString& english)
{
    return english.isEmpty() ? english : Find(section, english, english);
}

// What Qt itself says, in buttons, file dialogs and menus of fields. Most languages have a file of Qt's for it; ours
// come first, for the others. Some desktops have these buttons with a letter for the keyboard.
class QtTexts : public QTranslator {
public:
    void Use(const QString& language)
    {
        if (!QCoreApplication::instance()) return; // it only answers in the terminal
        QCoreApplication::removeTranslator(this);
        QCoreApplication::removeTranslator(&m_file);
        const QString name = u"qtbase_"_s + QString(language).replace(u'-', u'_');
        if (m_file.load(name, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
            QCoreApplication::installTranslator(&m_file);
        QCoreApplication::installTranslator(this);
        QGuiApplication::setLayoutDirection(QLocale(language).textDirection()); // Qt knows it for few languages
    }
    bool isEmpty() const override { return false; }
    QString translate(const char*, const char* text, const char*, int) const override
    {
        const QString english = QString::fromUtf8(text);
        const QString own = Translated(kQt, english);
        return own == english ? QString() : own;
    }

private:
    QTranslator m_file;
};

// The properties of each widget class that hold texts.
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
    const bool automatic = language.isEmpty() || language == "auto"_L1;
    const QString chosen =
        ChooseLanguage(LanguagesIn(folder), automatic ? QLocale::system().uiLanguages() : QStringList(language));
    Texts read{folder, {}, ReadLanguage(folder, u"en"_s)};
    if (chosen != "en"_L1) read.own = ReadLanguage(folder, chosen);
    {
        std::unique_lock lock(textsMutex);
        texts = std::move(read);
    }
    static auto* const qtTexts = new QtTexts; // outlives the application, which still asks it
    qtTexts->Use(chosen);
}

QStringList glossan_list()
{
    return LanguagesIn(Folder());
}

QString glossan_name(const QString& language)
{
    const bool isThere = glossan_list().contains(language);
    const QString own = isThere ? ReadLanguage(Folder(), language).sections.value({}).value(u"language"_s) : QString();
    return own.isEmpty() ? QLocale(language).nativeLanguageName() : own;
}

QString glossan_string(const char* key, const QStringList& arguments)
{
    const QString text = Find({}, QLatin1String(key), {}, FirstCount(arguments));
    if (text.isEmpty()) qWarning("No text for %s", key);
    return arguments.isEmpty() ? text : FillPlaces(text, arguments);
}

bool glossan_has(const char* key)
{
    std::shared_lock lock(textsMutex);
    const QString name = QLatin1String(key);
    return LanguageWith({}, name).sections.value({}).contains(name);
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

void glossan_listen(TextListener listener)
{
    std::unique_lock lock(textsMutex);
    textListener = std::move(listener);
}
