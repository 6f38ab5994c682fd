/*
 * Lays small language folders into a temporary directory, loads one with glossan_init and checks
 * what lookups, dialogs, menus and Qt's own texts then say. The chosen language is shared by the
 * whole program, so each test calls Use before it looks anything up, and writes further files
 * before that call.
 */
#include "platform/glossan/glossan.h"

#include "testprogram.h"

#include <QAction>
#include <QDialog>
#include <QDir>
#include <QFile>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
// English and one other language, as a translator would lay them down.
class Glossan : public testing::Test {
protected:
    void SetUp() override
    {
        // The doubled backslashes reach the file as \n, which is read as a line break, and as \\,
        // which is read as one backslash. In the last line only the first equals sign separates
        // key and text.
        Write("en/base.txt", "# Files\nids_open = Open\nids_lines = First\\nC:\\\\new\nids_formula = a = b\n");
        Write("en/view.txt", "ids_close = Close %1 of %2\n");
        // Starts with a byte order mark and ends its lines with CR LF, which must not become part
        // of a key or text. The literal is split after \x96 and \xBC because the letters that
        // follow, f and c, would be read as further hex digits.
        Write("de/all.txt", "\xEF\xBB\xBFlanguage = Deutsch\r\nids_open = \xC3\x96"
                            "ffnen\r\n\r\n[IDD_NAME]\r\n&Name: = &Bezeichnung:\r\nName = Titel\r\n"
                            "[menu]\r\n&Rename... = &Umbenennen...\r\nMore = Mehr\r\n[Qt]\r\nCancel = Zur\xC3\xBC"
                            "ck\r\nSave = Save\r\n");
        Write("pt_BR/all.txt", "ids_open = Abrir\n");
    }

    // ASSERT leaves only this function, not the test that called it. The file is closed on return,
    // so Use finds all of its content.
    void Write(const char* name, const QByteArray& content)
    {
        const QString path = m_folder.filePath(QLatin1String(name));
        ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        ASSERT_EQ(file.write(content), content.size());
    }

    void Use(const char* language) { glossan_init(m_folder.path(), QLatin1String(language)); }

    QTemporaryDir m_folder;
};
} // namespace

TEST_F(Glossan, FindsTextsByKey)
{
    Use("en");
    EXPECT_EQ(glossan_string("ids_open").toStdString(), "Open");
    EXPECT_EQ(glossan_string("ids_lines").toStdString(), "First\nC:\\new");
    EXPECT_EQ(glossan_string("ids_formula").toStdString(), "a = b");
    // An argument is not searched for placeholders again: the %2 put in for %1 stays, and only the
    // text's own %2 becomes 9.
    EXPECT_EQ(glossan_string("ids_close", {u"%2"_s, u"9"_s}).toStdString(), "Close %2 of 9");
    // An unknown key gives an empty text; glossan_has tells whether a key exists.
    EXPECT_EQ(glossan_string("ids_unknown").toStdString(), "");
    EXPECT_TRUE(glossan_has("ids_open"));
    EXPECT_FALSE(glossan_has("ids_unknown"));
}

TEST_F(Glossan, EnglishStandsInForWhatALanguageLacks)
{
    Use("de");
    EXPECT_EQ(glossan_string("ids_open").toStdString(), "Öffnen");
    EXPECT_EQ(glossan_string("ids_close", {u"1"_s, u"2"_s}).toStdString(), "Close 1 of 2");
}

TEST_F(Glossan, CountsAsTheLanguageDoes)
{
    // The plain key serves every number that has no form of its own; .one and .few hold the
    // others.
    Write("en/count.txt", "ids_saved = %1 images in %2\nids_saved.one = %1 image in %2\n"
                          "ids_lost = %1, %2 lost images\nids_lost.one = %1, %2 lost image\n");
    Write("pl/all.txt", "ids_saved = %1 obraz\xC3\xB3w w %2\nids_saved.one = %1 obraz w %2\n"
                        "ids_saved.few = %1 obrazy w %2\n");
    // The first argument that is a number decides. For ids_saved that is the count and not the 7;
    // for ids_lost "a 1" is no number, so the second argument counts. Polish takes .few for 2 and
    // 22 but the plain text for 0 and 5. It has no ids_lost and shows the English forms.
    const struct {
        const char *language, *count, *saved, *lost;
    } rows[] = {
        {"en", "0", "0 images in 7", "a 1, 0 lost images"},   {"en", "1", "1 image in 7", "a 1, 1 lost image"},
        {"en", "2", "2 images in 7", "a 1, 2 lost images"},   {"en", "5", "5 images in 7", "a 1, 5 lost images"},
        {"pl", "0", "0 obrazów w 7", "a 1, 0 lost images"},   {"pl", "1", "1 obraz w 7", "a 1, 1 lost image"},
        {"pl", "2", "2 obrazy w 7", "a 1, 2 lost images"},    {"pl", "5", "5 obrazów w 7", "a 1, 5 lost images"},
        {"pl", "22", "22 obrazy w 7", "a 1, 22 lost images"},
    };
    for (const auto& [language, count, saved, lost] : rows) {
        Use(language);
        EXPECT_EQ(glossan_string("ids_saved", {QLatin1String(count), u"7"_s}).toStdString(), saved);
        EXPECT_EQ(glossan_string("ids_lost", {u"a 1"_s, QLatin1String(count)}).toStdString(), lost);
    }
}

TEST_F(Glossan, ChoosesTheLanguageThatServes)
{
    // A region falls back to its plain language, as de-AT does to de, but not to another region:
    // pt-PT gets English rather than pt_BR. Case and the kind of dash don't matter.
    const struct {
        const char *wanted, *open;
    } rows[] = {{"de", "Öffnen"},      {"de-AT", "Öffnen"}, {"pt-br", "Abrir"}, {"pt-PT", "Open"},
                {"../../etc", "Open"}, {"xx", "Open"},      {"", "Open"},       {"auto", "Open"}};
    for (const auto& row : rows) {
        Use(row.wanted);
        EXPECT_EQ(glossan_string("ids_open").toStdString(), row.open) << "for " << row.wanted;
    }
    EXPECT_EQ(glossan_list(), QStringList({u"de"_s, u"en"_s, u"pt_BR"_s}));
    EXPECT_EQ(glossan_name(u"de"_s).toStdString(), "Deutsch");
    EXPECT_EQ(glossan_name(u"pt_BR"_s).toStdString(), "português"); // its files don't say
}

TEST_F(Glossan, TranslatesADialogInPlace)
{
    QDialog dialog;
    dialog.setWindowTitle(u"Name"_s);
    auto* layout = new QVBoxLayout(&dialog);
    auto* label = new QLabel(u"&Name:"_s);
    auto* edit = new QLineEdit(u"Name"_s); // what the user typed
    edit->setPlaceholderText(u"Name"_s);
    auto* group = new QGroupBox(u"Name"_s);
    auto* button = new QPushButton(u"Other words"_s);
    button->setToolTip(u"Name"_s);
    auto* tabs = new QTabWidget;
    tabs->addTab(new QWidget, u"Name"_s);
    // The list names its type because the pointers are of different classes. Adding a widget to
    // the layout also gives it to the dialog, which deletes it.
    for (QWidget* widget : std::initializer_list<QWidget*>{label, edit, group, button, tabs})
        layout->addWidget(widget);

    Use("de");
    // Must come before the call with IDD_NAME, which replaces the very words that serve as keys.
    glossan_dialog(&dialog, "IDD_OTHER");
    EXPECT_EQ(dialog.windowTitle().toStdString(), "Name") << "words belong to their dialog";

    glossan_dialog(&dialog, "IDD_NAME");
    EXPECT_EQ(dialog.windowTitle().toStdString(), "Titel");
    EXPECT_EQ(label->text().toStdString(), "&Bezeichnung:");
    // The typed text equals a key and still has to stay, while the placeholder beside it is
    // translated.
    EXPECT_EQ(edit->text().toStdString(), "Name");
    EXPECT_EQ(edit->placeholderText().toStdString(), "Titel");
    EXPECT_EQ(group->title().toStdString(), "Titel");
    EXPECT_EQ(button->text().toStdString(), "Other words");
    EXPECT_EQ(button->toolTip().toStdString(), "Titel");
    EXPECT_EQ(tabs->tabText(0).toStdString(), "Titel");
    EXPECT_EQ(glossan_dlgtext("IDD_NAME", u"Name"_s).toStdString(), "Titel");
}

TEST_F(Glossan, TranslatesAMenuWithItsSubmenus)
{
    QMenu menu;
    QMenu* more = menu.addMenu(u"More"_s);
    QAction* rename = more->addAction(u"&Rename..."_s);
    Use("de");
    glossan_menu(&menu);
    EXPECT_EQ(more->title().toStdString(), "Mehr");
    EXPECT_EQ(rename->text().toStdString(), "&Umbenennen...");
}

TEST_F(Glossan, MakesQtSpeakTheLanguage)
{
    const auto button = [](const char* text) {
        // Qt looks up the words of its standard buttons in this context.
        return QCoreApplication::translate("QPlatformTheme", text).toStdString();
    };
    Use("de");
    EXPECT_EQ(button("Cancel"), "Zurück") << "our own word comes first";
    // The German file says Save = Save. A text equal to its key counts as untranslated, so Qt's
    // own word appears.
    EXPECT_EQ(button("Save"), "Speichern") << "what isn't translated is left to Qt";
    // The direction has to follow from the language itself, not from a translation that Qt brings
    // along.
    for (const char* language : {"ar", "ur"}) { // Qt has no texts in Urdu
        Write(qPrintable(QLatin1String(language) + u"/all.txt"_s), "ids_open = x\n");
        Use(language);
        EXPECT_EQ(QGuiApplication::layoutDirection(), Qt::RightToLeft) << language;
    }
    // Switching back must undo both the direction and the replaced button texts.
    Use("en");
    EXPECT_EQ(QGuiApplication::layoutDirection(), Qt::LeftToRight);
    EXPECT_EQ(button("Cancel"), "Cancel");
}
