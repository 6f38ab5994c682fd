#include "harduse/workplace.h"

#include "database/dbframe.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "files/browser/folderspane.h"
#include "files/formats/imagefile.h"
#include "harduse/markupname.h"
#include "modal.h"
#include "platform/sarnix/simulated/simulated.h"
#include "platform/trelm/samplevideo.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"
#include "widgets/timefield.h"

#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QDirIterator>
#include <QListView>
#include <QMessageBox>
#include <QPushButton>
#include <QTreeWidget>
#include <QWizard>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize kPictureSize(240, 180);

TrelmHandle OpenSmall(const QString& id)
{
    const std::shared_ptr<ISarnixCamera> camera = OpenSimulatedCamera(id);
    if (!camera) throw Failure("ids_cameranotfound");
    if (camera->Model().roiSupported)
        camera->put_Roi({{800, 480}, kPictureSize});
    else
        camera->put_Resolution(int(camera->Model().resolutions.size()) - 1);
    return trelm_device(camera);
}

QAbstractButton* ConfirmingButton(const QDialog& dialog)
{
    using enum QDialogButtonBox::StandardButton;
    for (const auto* buttons : dialog.findChildren<QDialogButtonBox*>())
        for (const auto kind : {Save, Ok, Yes})
            if (buttons->window() == &dialog && buttons->button(kind)) return buttons->button(kind);
    return nullptr;
}

} // namespace

Workplace::Workplace(bool astronomy, With with)
    : m_astronomy(astronomy), m_archive(with == With::Database ? std::make_unique<PictureArchive>() : nullptr)
{
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "TMPDIR"}) {
        m_environment.emplace_back(name, qgetenv(name));
        qputenv(name, m_home.path().toLocal8Bit());
    }
    QDir::setCurrent(m_home.path());
    QDesktopServices::setUrlHandler(u"file"_s, this, "OpenOutside");
    MakeSamples();

    onDialog = [this](QDialog& dialog) {
        if (dialog.isModal()) Confirm(dialog);
    };
    qApp->installEventFilter(this);
    window = std::make_unique<MainWindow>(m_home.path(), astronomy, OpenSmall, with == With::Accounts);
    InstallFailureMessages(&Frame());
    InstallStockFiles();
    Frame().resize(900, 600);
    Frame().show();
}

Workplace::~Workplace()
{
    Exit();
    QDesktopServices::unsetUrlHandler(u"file"_s);
    QDir::setCurrent(m_startFolder);
    for (const auto& [name, value] : std::as_const(m_environment))
        value.isNull() ? qunsetenv(name) : qputenv(name, value);
}

void Workplace::Exit()
{
    onDialog = [](QDialog& dialog) { dialog.reject(); }; // a last message, such as of a recording that got no frame
    window.reset();
    ShowAllFailures();
}

void Workplace::MakeSamples()
{
    for (const QString& folder : {Samples(), Path(u"saved"_s), Path(u"Documents"_s)})
        QDir().mkdir(folder);
    for (int number = 0; number < kPictures; ++number)
        SaveImageFile(Sample(number), Picture(number), {}, {});
    for (const char* type : {"avi", "ser"})
        MakeSampleVideo(Video(type), 10, 100'000, [](int) { return Picture(0); }); // one scene, for stacking
}

// The program of a test lies nowhere, so it doesn't find them itself.
void Workplace::InstallStockFiles()
{
    const ProgramPaths& paths = GetServices().paths;
    QFile::copy(SourcePath("resources/orvalen.dye"), paths.GetUserDataFilePath(u".dye"_s));
    QFile::copy(QCoreApplication::applicationDirPath() + u"/../mso/Orvalen.docx"_s,
                paths.GetUserDataFilePath() + u"/Test.docx"_s);
}

QString Workplace::Samples() const
{
    return Path(MarkupName::Of(u"samples"_s));
}

QString Workplace::Sample(int number) const
{
    return Samples() + u'/' + MarkupName::Of(QString::number(number) + u".bmp"_s);
}

PackedDib Workplace::Picture(int number)
{
    constexpr int kShift = 60, kSpot = 6; // pixels
    PackedDib image(kPictureSize.width(), kPictureSize.height(), 24);
    uint8_t* bits = image.EditBits();
    for (int y = 0; y < image.Height(); ++y)
        for (int x = 0; x < image.Width(); ++x)
            std::fill_n(bits + y * image.Stride() + 3 * x, 3,
                        uint8_t(qHash((x + number * kShift) / kSpot * 1000 + y / kSpot, 0)));
    return image;
}

void Workplace::Choose(const char* text)
{
    Run(EnabledCommand(text, [text](const Command& row) { return std::string_view(text) == row.text; }), Front());
}

void Workplace::Choose(CommandId id)
{
    Run(EnabledCommand(Commands().Find(id)->text, [id](const Command& row) { return row.id == id; }), Front());
}

void Workplace::Click(const QWidget& parent, const QString& button)
{
    for (QAbstractButton* each : parent.findChildren<QAbstractButton*>())
        if (each->isEnabled() && (each->objectName() == button || each->text() == button)) return each->click();
    GiveUp(u"no button "_s + button);
}

void Workplace::DrawLine()
{
    Choose({CommandOwner::View, 31017});
    for (const QPointF& point : {QPointF(10, 10), QPointF(60, 40)})
        ClickImage(point);
}

void Workplace::OpenPicture(int number)
{
    Frame().OpenImageWindow({.image = Picture(number)});
}

void Workplace::OpenFile(const QString& path)
{
    Frame().OpenPath(path);
    WaitFor("the file", [&] { return Front().window && Front().window->Path() == path; });
}

void Workplace::OpenCamera(const QString& id)
{
    const QString wanted = id.isEmpty() ? SimulatedCameras(m_astronomy).front().id : id;
    Camera().Open({wanted, MarkupName::Of(wanted)});
    WaitFor("the camera", [&] { return Camera().IsOpen() && CurrentVideoFrame(Frame())->View()->HasImage(); });
    Frame().Activate(CurrentVideoFrame(Frame()));
}

void Workplace::OpenBrowser()
{
    Choose("ids_menubrowse");
    Frame().findChild<CFoldersPane*>()->SelectFolder(Samples());
    WaitFor("the thumbnails",
            [&] { return std::ranges::count(Front().window->AllImages(), 24, &ChosenImage::bitCount) >= kPictures; });
    Front().window->Edit(EditAction::SelectAll);
}

void Workplace::OpenStrip()
{
    Choose("ids_menuthumbnail");
    Front().window->Edit(EditAction::SelectAll);
}

void Workplace::ConnectDatabase()
{
    SaveDbSettings(GetServices().profile, Archive().Settings());
    const auto before = std::exchange(onDialog, [this](QDialog& dialog) {
        if (auto* password = dialog.findChild<QLineEdit*>(u"password"_s))
            password->setText(Archive().Settings().password);
        Confirm(dialog);
    });
    Choose("ids_menudbconnect");
    onDialog = before;
}

void Workplace::OpenDatabase()
{
    ConnectDatabase();
    CDbFrame* records = CurrentDbFrame(Frame());
    if (!records) GiveUp(u"no connection: "_s + warnings.join(u' '));
    for (const auto& [field, days] : {std::pair(u"from"_s, -2), {u"to"_s, 2}}) // midnight must not hide them
        records->findChild<TimeField*>(field)->SetTime(QDateTime::currentDateTime().addDays(days));
    WaitFor("the records",
            [&] { return records->Session().Queue().IsEmpty() && records->List().topLevelItemCount() > 0; });
    records->List().SelectRow(0);
    emit records->List().CellMenuRequested(records->List().SelectedRecords().at(0).id, ColFile, {});
    QApplication::activePopupWidget()->close();
}

void Workplace::OpenLog()
{
    Choose("ids_menusyslog");
    WaitFor("the log", [&] { return Front().window->findChild<QTreeWidget*>()->topLevelItemCount() > 0; });
}

void Workplace::Unplug()
{
    Camera().Query<SimulatorControl>()->Unplug();
    WaitFor("the loss of the camera", [&] { return !Camera().IsOpen(); });
}

QStringList Workplace::Files(const QString& folder) const
{
    QStringList paths;
    for (QDirIterator it(Path(folder), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); it.hasNext();)
        paths << it.next();
    return paths;
}

// Each dialog gets a call of its own: a timer would not fire again for one that is opened from another.
bool Workplace::eventFilter(QObject* watched, QEvent* event)
{
    auto* dialog = event->type() == QEvent::Show && !event->spontaneous() ? qobject_cast<QDialog*>(watched) : nullptr;
    if (!dialog || qobject_cast<CProgressDlg*>(dialog)) return false;
    const auto* box = qobject_cast<QMessageBox*>(dialog);
    if (box && (box->icon() == QMessageBox::Warning || box->icon() == QMessageBox::Critical)) warnings << box->text();
    const auto work = [this, dialog] {
        if (dialog->isVisible()) onDialog(*dialog);
    };
    QMetaObject::invokeMethod(dialog, work, Qt::QueuedConnection);
    return false;
}

void Workplace::Confirm(QDialog& dialog)
{
    if (dialog.property("confirmed").toBool()) return dialog.reject(); // it has come back after a failure
    dialog.setProperty("confirmed", true);
    const QPointer open(&dialog);
    for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
        if (edit->echoMode() == QLineEdit::Password && edit->text().isEmpty()) edit->setText(u"one for everything"_s);
    if (auto* files = qobject_cast<QFileDialog*>(&dialog)) {
        const bool isPicture = files->nameFilters().join(u' ').contains("*.png"_L1);
        const QString newFile = Path(u"saved/%1"_s.arg(++m_saved)) + (isPicture ? u".png"_s : QString());
        Type(*files, files->acceptMode() == QFileDialog::AcceptSave ? newFile : Video("avi"));
    } else if (auto* wizard = qobject_cast<QWizard*>(&dialog)) {
        for (int page = -1; std::exchange(page, wizard->currentId()) != page;)
            wizard->button(QWizard::NextButton)->click();
        wizard->button(QWizard::FinishButton)->click();
    } else if (QAbstractButton* button = ConfirmingButton(dialog)) {
        button->click();
    }
    if (open && open->isVisible()) open->reject(); // it won't have it
}

void Workplace::Type(QFileDialog& dialog, const QString& path)
{
    dialog.findChild<QListView*>(u"listView"_s)->clearSelection(); // as keys do, which need the focus
    dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(path);
    static_cast<QDialog&>(dialog).accept();
}

void Workplace::ForgetWarnings(const char* key)
{
    const QString beginning = glossan_string(key).section(u'%', 0, 0);
    warnings.removeIf([&](const QString& text) { return text.startsWith(beginning); });
}
