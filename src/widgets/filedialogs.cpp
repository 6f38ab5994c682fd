#include "widgets/filedialogs.h"

#include "base/answer.h"
#include "platform/glossan/glossan.h"
#include "widgets/gtkdialogs.h"
#include "widgets/messages.h"

#include <QDir>
#include <QRegularExpression>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>
#include <future>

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

QFileDialog MakeFileDialog(QWidget* parent, const QString& title, const QStringList& places, const QString& filter)
{
    return MakeGtkDialog(parent, title, StartPlace(places), filter);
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
