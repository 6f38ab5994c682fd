#include "widgets/filedialogs.h"

#include "base/answer.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"
#include "widgets/messages.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>
#include <future>
#include <private/qguiapplication_p.h>
#include <qpa/qplatformtheme.h>
#include <qpa/qplatformthemefactory_p.h>

#pragma push_macro("signals") // GLib has a field of this name
#undef signals
#include <gtk/gtk.h>
#pragma pop_macro("signals")

using namespace Qt::StringLiterals;

QString FileFilter(const QString& name, const QStringList& extensions)
{
    QStringList patterns;
    for (const QString& extension : extensions) {
        QString anyCase;
        for (const QChar letter : extension)
            anyCase += u"[%1%2]"_s.arg(letter, letter.toUpper());
        patterns << u"*."_s + extension << u"*."_s + anyCase;
    }
    return u"%1 (%2)"_s.arg(name, patterns.join(u' '));
}

QString AllFiles()
{
    return glossan_string("ids_allfiles") + u" (*)"_s;
}

QString FileType::Filter() const
{
    return FileFilter(glossan_dlgtext("IDD_FILETYPES", name), {extension}) + u";;"_s + AllFiles();
}

QString PicturesFolder()
{
    return AnswerOr(QString(), [] { return QStandardPaths::writableLocation(QStandardPaths::PicturesLocation); });
}

// Qt looks at the place on the window's thread. All are asked at once: each one that doesn't answer takes a second.
QString StartPlace(QStringList places)
{
    const auto look = [] { return QSettings(QSettings::UserScope, u"QtProject"_s), QDir::home().exists(), true; };
    if (!AnswerOr(false, look)) throw SystemFailure(ETIMEDOUT, QDir::homePath()); // the dialog would wait for ever
    const QSettings dialogs(QSettings::UserScope, u"QtProject"_s);
    const QString newFile = places.size() == 1 ? places.first() : QString();
    places << QUrl(dialogs.value(u"FileDialog/lastVisited"_s).toString()).toLocalFile() << QDir::homePath();
    const auto isThere = [newFile](const QString& place) {
        return QFileInfo(place).isDir() || (place == newFile && QFileInfo(QFileInfo(place).path()).isDir());
    };
    std::vector<std::future<bool>> answers;
    for (const QString& place : places)
        answers.push_back(
            std::async(std::launch::async, [=] { return AnswerOr(false, [=] { return isThere(place); }); }));
    const auto first = std::ranges::find_if(answers, &std::future<bool>::get);
    const QString place = places.value(first - answers.begin(), QDir::rootPath());
    const QFileInfo named(newFile); // without an extension, it may be a folder
    return place == newFile || named.suffix().isEmpty() ? place : QDir(place).filePath(named.fileName());
}

// Qt would read each selected file for a preview, on the window's thread.
static void LeaveOutPreview(GtkFileChooser* dialog)
{
    gtk_file_chooser_set_preview_widget_active(dialog, FALSE);
    const guint preview = g_signal_lookup("update-preview", GTK_TYPE_FILE_CHOOSER);
    if (const gulong reader = g_signal_handler_find(dialog, G_SIGNAL_MATCH_ID, preview, 0, nullptr, nullptr, nullptr))
        g_signal_handler_disconnect(dialog, reader);
}

// GTK selects a name only up to its dot, and none that comes with another type: who typed one would get both. And it
// would drop a list of the names that are there over the folders.
static void PrepareNewName(GtkWindow* dialog)
{
    GtkWidget* const name = gtk_window_get_focus(dialog);
    GtkEntryCompletion* const completion = GTK_IS_ENTRY(name) ? gtk_entry_get_completion(GTK_ENTRY(name)) : nullptr;
    if (!completion) return;
    gtk_editable_select_region(GTK_EDITABLE(name), 0, -1);
    gtk_entry_completion_set_popup_completion(completion, FALSE);
}

// Whether GTK is to search: for a recent file, or where the user has begun to. In dialogs for folders, its field would
// make a folder of a mistyped name, and in those for saving, lose the name that is there.
static bool IsSearching(GtkFileChooser* files)
{
    gboolean hasBegun = FALSE;
    g_object_get(files, "search-mode", &hasBegun, nullptr);
    g_autofree char* folder = gtk_file_chooser_get_current_folder(files);
    return hasBegun || !folder || gtk_file_chooser_get_action(files) != GTK_FILE_CHOOSER_ACTION_OPEN;
}

// An input method tells, since some letters begin with a dead key or a shortcut.
static bool IsLetter(GdkEventKey* key)
{
    static GtkIMContext* const letters = gtk_im_context_simple_new();
    const bool isLetter = gtk_im_context_filter_keypress(letters, key);
    gtk_im_context_reset(letters);
    return isLetter && key->keyval != GDK_KEY_space; // that presses buttons
}

// GTK would search for what is typed beside its fields, and open the first file that has it anywhere in its name. So
// its field for the name takes that.
static gboolean TypeName(GtkFileChooser* files, GdkEventKey* key)
{
    if (IsSearching(files) || !IsLetter(key)) return FALSE;
    g_signal_emit_by_name(files, "location-popup", "");
    GtkWidget* const name = gtk_window_get_focus(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(files))));
    gtk_widget_realize(name); // it may not be seen yet
    return gtk_widget_event(name, reinterpret_cast<GdkEvent*>(key));
}

// GTK completes the beginning of a name when it has read the folder. That would change the name of a new file. And
// where none is begun, it would add what all names have in common, and Return take (and make) that.
static gboolean KeepsWhatIsTyped(GtkEntryCompletion*, const char*, GtkEntry* entry)
{
    GtkWidget* const dialog = gtk_widget_get_toplevel(GTK_WIDGET(entry));
    const QByteArray typed = gtk_entry_get_text(entry);
    return gtk_file_chooser_get_action(GTK_FILE_CHOOSER(dialog)) == GTK_FILE_CHOOSER_ACTION_SAVE || typed.isEmpty() ||
           typed.endsWith('/');
}

static gboolean PrepareShown(GSignalInvocationHint*, guint, const GValue* values, void*)
{
    void* const shown = g_value_get_object(values);
    if (GTK_IS_FILE_CHOOSER_DIALOG(shown)) {
        LeaveOutPreview(GTK_FILE_CHOOSER(shown));
        PrepareNewName(GTK_WINDOW(shown));
        g_signal_connect(shown, "notify::filter", G_CALLBACK(PrepareNewName), nullptr); // after Qt has heard of it
    }
    if (GTK_IS_FILE_CHOOSER_WIDGET(shown)) g_signal_connect(shown, "key-press-event", G_CALLBACK(TypeName), nullptr);
    GtkEntryCompletion* const completion = GTK_IS_ENTRY(shown) ? gtk_entry_get_completion(GTK_ENTRY(shown)) : nullptr;
    if (completion) {
        gtk_entry_completion_set_popup_single_match(completion, TRUE); // else Down would leave it for the first file
        g_signal_connect(completion, "insert-prefix", G_CALLBACK(KeepsWhatIsTyped), shown);
    }
    return TRUE; // for the next one, too
}

// Nothing without a display, where GTK would end the program, or where Qt's part for it is missing.
static QPlatformTheme* LoadGtk()
{
    const QString display = QGuiApplication::platformName();
    if (!(display == u"xcb"_s || display.startsWith(u"wayland"_s))) return nullptr;
    if (!gtk_settings_get_default()) gtk_disable_setlocale(); // it would put commas into the numbers of files
    QPlatformTheme* const theme = QPlatformThemeFactory::create(u"gtk3"_s);
    if (!theme) return nullptr;
    g_type_class_ref(GTK_TYPE_BUTTON); // what follows needs these classes to be there
    g_signal_add_emission_hook(g_signal_lookup("show", GTK_TYPE_WIDGET), 0, PrepareShown, nullptr, nullptr);
    // After Return, the dialog would stay for half a second to show its button pressed. So no button does.
    g_signal_override_class_handler("activate", GTK_TYPE_BUTTON, G_CALLBACK(gtk_button_clicked));
    return theme;
}

QFileDialog MakeFileDialog(QWidget* parent, const QString& title, const QStringList& places, const QString& filter)
{
    const QString place = StartPlace(places); // first: GTK looks for its settings in the user's home
    static QPlatformTheme* const gtk = LoadGtk();
    if (gtk) g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", gboolean(IsDark()), nullptr);
    // A new dialog takes the desktop's from this. All else, such as fonts and keys, stays as the desktop has it.
    QPlatformTheme*& theme = QGuiApplicationPrivate::platform_theme;
    const QScopedValueRollback desktops(theme, gtk ? gtk : theme);
    return QFileDialog(parent, title, place, filter);
}

// The file of this name, or the only one that has it before its extension. GTK tells capitals from small letters, and
// cameras write capitals.
static QString FileInAnyCase(const QString& path)
{
    const QFileInfo typed(path);
    const auto isTyped = [&](const QString& name) { return name.compare(typed.fileName(), Qt::CaseInsensitive) == 0; };
    QStringList alike;
    for (const QString& name : typed.dir().entryList(QDir::Files)) {
        if (isTyped(name)) return typed.dir().filePath(name);
        if (isTyped(QFileInfo(name).completeBaseName())) alike << name;
    }
    return alike.size() == 1 ? typed.dir().filePath(alike.first()) : QString();
}

// GTK's takes a folder for a file, and the name of nothing.
QStringList ChooseOpenPaths(QFileDialog& dialog)
{
    if (dialog.fileMode() == QFileDialog::AnyFile) dialog.setFileMode(QFileDialog::ExistingFile);
    const bool isFolder = dialog.fileMode() == QFileDialog::Directory;
    while (dialog.exec() == QDialog::Accepted) {
        const QStringList paths = dialog.selectedFiles();
        const QString first = paths.value(0);
        const auto isThere = [=] { return QFileInfo::exists(first); };
        if (AnswerOr(true, [=] { return isThere() && QFileInfo(first).isDir() == isFolder; })) return paths;
        if (!AnswerOr(true, isThere)) {
            const QString meant = AnswerOr(QString(), [=] { return FileInAnyCase(first); });
            if (!meant.isEmpty()) return {meant};
            ShowMessage(dialog.parentWidget(), glossan_string("ids_filenofound", {first}));
        }
        dialog.setDirectory(StartPlace({first, QFileInfo(first).path()}));
    }
    return {};
}

QString AskOpenPath(QWidget* parent, const QString& title, const QStringList& places, const QString& filter)
{
    QFileDialog dialog = MakeFileDialog(parent, title, places, filter);
    return ChooseOpenPaths(dialog).value(0);
}

QString AskOpenPath(QWidget* parent, const FileType& type, const QString& folder)
{
    return AskOpenPath(parent, QFileDialog::tr("Open"), {folder}, type.Filter());
}

bool MayReplaceFile(QWidget* parent, const QString& path)
{
    return !AnswerOr(true, [path] { return QFileInfo::exists(path); }) ||
           AskYesNo(parent, glossan_string("ids_savedlgreplace", {path}), DefaultAnswer::No);
}

static QString TypedPath(const QFileDialog& dialog)
{
    QString path = dialog.selectedFiles().value(0);
    while (path.endsWith(u' ')) // a slip, which would make the extension another one
        path.chop(1);
    return path;
}

// What LetNameFollowType couldn't show: a typed path, and the one that takes its place.
constexpr char kFollowing[] = "following";

QString ChosenPath(const QFileDialog& dialog)
{
    const QString typed = TypedPath(dialog);
    const QStringList following = dialog.property(kFollowing).toStringList();
    return typed == following.value(0) ? following.value(1) : typed;
}

QString ExtensionOf(const QString& filter)
{
    static const QRegularExpression extension(uR"(\*\.([^ )]+))"_s);
    return extension.match(filter).captured(1);
}

// Whether the name ends as one of the dialog's types does. With "all files", the user names it as he likes.
static bool HasExtension(const QFileDialog& dialog, const QString& path)
{
    const QString suffix = QFileInfo(path).suffix();
    const auto isSuffix = [&suffix](const QString& type) {
        return !suffix.isEmpty() && ExtensionOf(type).compare(suffix, Qt::CaseInsensitive) == 0;
    };
    return ExtensionOf(dialog.selectedNameFilter()).isEmpty() || std::ranges::any_of(dialog.nameFilters(), isSuffix);
}

static QString FittingPath(QFileDialog& dialog, const QString& type)
{
    const QString path = ChosenPath(dialog), extension = ExtensionOf(type);
    if (extension.isEmpty()) return path;
    dialog.setDefaultSuffix(extension);
    return HasExtension(dialog, path) ? path.chopped(QFileInfo(path).suffix().size()) + extension : path;
}

void LetNameFollowType(QFileDialog& dialog, std::function<QString(const QString& type)> fitting)
{
    if (!fitting) fitting = [&dialog](const QString& type) { return FittingPath(dialog, type); };
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, [&dialog, fitting](const QString& type) {
        if (!dialog.isVisible()) return; // GTK's tells each one that it is given
        const QString typed = TypedPath(dialog), path = fitting(type);
        // GTK's wouldn't wait for another folder that is typed.
        const bool isShown = QFileInfo(path).path() == dialog.directory().path();
        if (isShown) dialog.selectFile(path);
        dialog.setProperty(kFollowing, isShown ? QStringList() : QStringList{typed, path});
    });
}

// Qt adds the extension only to names without any dot, and not to "slide 1.2".
static QString NamedPath(const QFileDialog& dialog)
{
    const QString path = ChosenPath(dialog);
    return HasExtension(dialog, path) ? path : path + u'.' + dialog.defaultSuffix();
}

QString ChooseSavePath(QFileDialog& dialog, const std::function<QString()>& take)
{
    dialog.setOption(QFileDialog::DontConfirmOverwrite); // it would ask about a name that lacks its extension
    while (dialog.exec() == QDialog::Accepted) {
        if (const QString path = take(); !path.isEmpty()) return path;
        dialog.selectNameFilter(dialog.selectedNameFilter()); // else GTK's would begin as the first time
        dialog.selectFile(ChosenPath(dialog));
        dialog.setProperty(kFollowing, {});
    }
    return {};
}

QString ChooseSavePath(QFileDialog& dialog)
{
    return ChooseSavePath(dialog, [&dialog] {
        const QString path = NamedPath(dialog);
        return MayReplaceFile(dialog.parentWidget(), path) ? path : QString();
    });
}

QString AskSavePathOf(QWidget* parent, const QString& name, const QString& filter)
{
    QFileDialog dialog = MakeFileDialog(parent, QFileDialog::tr("Save As"), {}, filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(QFileInfo(name).suffix());
    dialog.selectFile(name);
    return ChooseSavePath(dialog);
}

QString AskSavePath(QWidget* parent, const FileType& type, const QString& proposed, ExistingFile existing)
{
    QFileDialog dialog = MakeFileDialog(parent, QFileDialog::tr("Save As"), {proposed}, type.Filter());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(type.extension);
    if (existing == ExistingFile::Confirm) return ChooseSavePath(dialog);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    return dialog.exec() == QDialog::Accepted ? NamedPath(dialog) : QString();
}
