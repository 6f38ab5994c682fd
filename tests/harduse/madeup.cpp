/*
 * Makes up a translation for each text the program looks up, and notes the English texts that
 * belong in the language file. The constructor gathers the string literals of the source and then
 * registers a listener, which passes lookups to Translate. Translate notes a text in m_asked and
 * returns its accented form from Of. ListOfTexts merges these notes with the existing file into a
 * new one. Lookups can come from several threads, so m_asked is only touched under the mutex.
 */
#include "harduse/madeup.h"

#include "platform/glossan/glossan.h"
#include "sourcepath.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

const QString kQt = u"Qt"_s;
constexpr char kHead[] =
    R"(# The words of dialogs and menus, by dialog. A test keeps this file. In another language, the right side is translated.
# Section Qt has what Qt says itself: it is only needed where Qt doesn't speak the language.
)";

// As a line of a language file has it.
QString Escaped(QString text)
{
    // Backslashes go first, or the one of a new \n would be doubled.
    return text.replace("\\"_L1, "\\\\"_L1).replace("\n"_L1, "\\n"_L1);
}

// Literals that stand side by side are one. Their line breaks are written as in the language files.
QSet<QString> LiteralsOfSource()
{
    static const QRegularExpression kLiterals(uR"x("((?:[^"\\\n]|\\.)*(?:"\s*u?"(?:[^"\\\n]|\\.)*)*)")x"_s);
    static const QRegularExpression kJoint(uR"x((?<!\\)"\s*u?")x"_s);
    QSet<QString> literals;
    for (QDirIterator files(SourcePath("src"), {u"*.cpp"_s, u"*.h"_s}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        if (!file.open(QIODevice::ReadOnly)) continue;
        const QString source = QString::fromUtf8(file.readAll());
        // For "Save " "as" the capture is Save " "as, and without the joint Save as. Joints must
        // go before the escaped quotes are resolved, as two bare quotes in a row would look like a
        // joint. Other escapes stay, to match what Escaped returns.
        for (const QRegularExpressionMatch& match : kLiterals.globalMatch(source))
            literals << match.captured(1).remove(kJoint).replace("\\\""_L1, "\""_L1);
    }
    return literals;
}

using Sections = std::map<QString, std::set<QString>>;

// Gives the left sides by section, still escaped. Without the file, the result is empty.
Sections ReadList()
{
    Sections sections;
    QFile file(SourcePath("lang/en/dialogs.txt"));
    if (!file.open(QIODevice::ReadOnly)) return sections;
    QString section;
    for (const QString& line : QString::fromUtf8(file.readAll()).split(u'\n'))
        if (line.startsWith(u'['))
            section = line.mid(1, line.size() - 2);
        else if (const qsizetype equals = line.indexOf(" = "_L1); equals > 0)
            sections[section].insert(line.left(equals));
    return sections;
}

} // namespace

MadeUpLanguage::MadeUpLanguage() : m_literals(LiteralsOfSource())
{
    glossan_listen([this](const QString& section, const QString& key, const QString& text) {
        return Translate(section, key, text);
    });
}

MadeUpLanguage::~MadeUpLanguage()
{
    // The listener holds this, so it is replaced before the members are destroyed.
    glossan_listen({});
}

// Every third letter is followed by its lower-case accented form: "Save %1" becomes "Šáṽṽé %1".
// Placeholders, spaces and signs stay and don't count as letters.
QString MadeUpLanguage::Of(const QString& english)
{
    static constexpr char16_t kPlain[] = u"abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    static constexpr char16_t kAccented[] = u"áƀçðéƒğĥïĵķłṁñöþɋŕšţüṽŵẋýžÁɃÇÐÉƑĞĤÏĴĶŁṀÑÖÞɊŔŠŢÜṼŴẊÝŽ";
    static const QRegularExpression kKept(uR"(%\d+|%n|\*\.\w+)"_s); // places, and the extensions of file types
    QString made;
    int letters = 0;
    for (qsizetype i = 0; i < english.size(); ++i) {
        const auto kept =
            kKept.match(english, i, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption);
        const qsizetype letter = QStringView(kPlain).indexOf(english[i]);
        if (kept.hasMatch()) {
            made += kept.captured();
            i += kept.capturedLength() - 1;
        } else {
            made += letter < 0 ? english[i] : QChar(kAccented[letter]);
            if (letter >= 0 && ++letters % 3 == 0) made += QChar(kAccented[letter % 26]);
        }
    }
    return made;
}

QByteArray MadeUpLanguage::ListOfTexts(const QSet<QString>& seen) const
{
    Sections sections = Asked();
    // What was seen is in the made-up language, so the English text is compared through Of.
    std::erase_if(sections[kQt], [&](const QString& text) { return !seen.contains(Of(text)); });
    // Old lines of Qt stay in any case, others only while the source has them as a literal.
    for (const auto& [section, texts] : ReadList())
        for (const QString& text : texts)
            if (section == kQt || m_literals.contains(text)) sections[section].insert(text);
    QString list = QString::fromLatin1(kHead);
    for (const auto& [section, texts] : sections) {
        list += u"\n[%1]\n"_s.arg(section);
        for (const QString& text : texts)
            list += u"%1 = %1\n"_s.arg(text);
    }
    return list.toUtf8();
}

MadeUpLanguage::Sections MadeUpLanguage::Asked() const
{
    const std::scoped_lock lock(m_mutex);
    return m_asked;
}

// Without a section, a text is translated but not noted. A key that is no literal of the source,
// such as a name, comes back unchanged, unless Qt asks for it.
QString MadeUpLanguage::Translate(const QString& section, const QString& key, const QString& text)
{
    static const QRegularExpression kLetter(u"\\p{L}"_s);
    if (!section.isEmpty()) {
        const QString written = Escaped(key);
        if (section != kQt && !m_literals.contains(written)) return text;
        const std::scoped_lock lock(m_mutex);
        if (key == text && key.contains(kLetter)) m_asked[section].insert(written); // others have a line elsewhere
    }
    return Of(text);
}
