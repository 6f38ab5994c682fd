#include "capture/pages/autosheet.h"

#include "capture/pages/schedulerows.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/save/sequenceoption.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/settingcontrols.h"

#include <QDir>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kVideo{"Auto", "Avi"};
constexpr BoolSetting kCompressed{"Auto", "Mjpg"};
constexpr IntSetting kQuality{"Auto", "Quality", 100, 25, 100};
constexpr IntSetting kRate{"Auto", "FrameRate", 5, 1, 30};

QFormLayout* AddGroup(QFormLayout& page, const QString& title)
{
    auto* group = new QGroupBox(title);
    page.addRow(group);
    return new QFormLayout(group);
}

QRadioButton* AddChoice(QFormLayout& group, const QString& text, const char* name)
{
    auto* button = new QRadioButton(text);
    button->setObjectName(QLatin1String(name));
    group.addRow(button);
    return button;
}

// Images or a video, and when the pictures are taken.
class CAutoStep1Page : public QWizardPage {
public:
    explicit CAutoStep1Page(Services& services) : m_settings(services.profile)
    {
        auto* form = new QFormLayout(this);
        QFormLayout* type = AddGroup(*form, u"File Type"_s);
        AddChoice(*type, u"I&mage"_s, "image")->setChecked(true);
        m_video = AddChoice(*type, u"&AVI"_s, "avi");
        m_settings.Bind(m_video, kVideo);
        AddScheduleRows(AddGroup(*form, u"Mode"_s), m_settings, services);
    }

    int nextId() const override { return m_video->isChecked() ? CAutoSheet::kVideoPage : CAutoSheet::kImagesPage; }

    bool validatePage() override
    {
        m_settings.Store();
        return true;
    }

private:
    SettingControls m_settings;
    QRadioButton* m_video;
};

// The folder and the names of the images.
class CAutoStep2Page : public QWizardPage {
public:
    CAutoStep2Page(Shell& shell, bool raw) : m_names(new CSequenceOption(shell, raw, CSequenceOption::kAutoNumbering))
    {
        (new QFormLayout(this))->addRow(m_names);
    }

    CSequenceOption* Names() const { return m_names; }
    int nextId() const override { return -1; }

    bool validatePage() override
    {
        m_names->Commit();
        return true;
    }

private:
    CSequenceOption* m_names;
};

// The file of the video, its compression and its pace.
class CAutoStep3Page : public QWizardPage {
public:
    CAutoStep3Page(Shell& shell, std::optional<ShotVideo>& result);
    bool validatePage() override;

private:
    QString VideoPath() const;

    Shell& m_shell;
    std::optional<ShotVideo>& m_result;
    SettingControls m_settings;
    CNumEdit* m_quality; // enabled for a compressed one
    CNumEdit* m_rate;
    CPathEdit* m_file;
};

CAutoStep3Page::CAutoStep3Page(Shell& shell, std::optional<ShotVideo>& result)
    : m_shell(shell), m_result(result), m_settings(shell.GetServices().profile),
      m_quality(m_settings.MakeNumber(kQuality)),
      m_rate(m_settings.MakeNumber(kRate, glossan_dlgtext("IDD_AUTO", u"(FPS)"_s)))
{
    auto* form = new QFormLayout(this);
    QFormLayout* compression = AddGroup(*form, u"Compression"_s);
    AddChoice(*compression, u"N&one"_s, "none")->setChecked(true);
    QRadioButton* compressed = AddChoice(*compression, u"&MJPG"_s, "compressed");
    m_settings.Bind(compressed, kCompressed);
    m_quality->setEnabled(compressed->isChecked());
    compression->addRow(u"&Quality (25-100):"_s, m_quality);
    form->addRow(u"Frame &Rate:"_s, m_rate);
    m_file = new CPathEdit(CPathEdit::Kind::SaveFile);
    m_file->setObjectName(u"file"_s);
    m_file->SetBase(shell.GetNaming().GetSaveFolder(u"Auto"_s, false));
    m_file->SetFilter(FileType{glossan_dlgtext("IDD_AUTO", u"Avi Files"_s), u"avi"_s}.Filter());
    form->addRow(u"&AVI File:"_s, m_file);
    for (CNumEdit* number : {m_quality, m_rate})
        number->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
    connect(compressed, &QRadioButton::toggled, m_quality, &QWidget::setEnabled);
}

// As it is typed, with the folder and the extension that it may leave out.
QString CAutoStep3Page::VideoPath() const
{
    const QFileInfo file(m_file->Path());
    if (file.fileName().isEmpty()) throw Failure("ids_stepdir");
    const QString folder = MakeOutputFolder(m_shell, file.path());
    const QString extension = file.suffix().compare("avi"_L1, Qt::CaseInsensitive) == 0 ? QString()
                              : file.fileName().endsWith(u'.')                          ? u"avi"_s
                                                                                        : u".avi"_s;
    return QDir(folder).filePath(file.fileName() + extension);
}

bool CAutoStep3Page::validatePage()
{
    m_file->setFocus();
    const QString path = VideoPath();
    if (QFileInfo::exists(path)) {
        CheckNotShown(m_shell, path);
        if (!MayReplaceFile(this, path)) return false;
        if (!QFile::remove(path)) throw Failure("ids_savefilefail2", {path});
    }
    m_settings.Store();
    m_result = ShotVideo{.path = path, .framesPerSecond = m_rate->GetInt()};
    if (m_quality->isEnabled()) m_result->quality = m_quality->GetInt();
    return true;
}

} // namespace

CAutoSheet::CAutoSheet(Shell& shell, bool raw) : QWizard(shell.Window())
{
    setWindowTitle(glossan_string("ids_tl"));
    setOption(NoBackButtonOnStartPage);
    auto* images = new CAutoStep2Page(shell, raw);
    m_names = images->Names();
    setPage(kModePage, new CAutoStep1Page(shell.GetServices()));
    setPage(kImagesPage, images);
    setPage(kVideoPage, new CAutoStep3Page(shell, m_video));
    glossan_dialog(this, "IDD_AUTO");
    const auto selectFirst = [this] { // or what is typed would go on in the name of the folder
        if (auto* text = qobject_cast<QLineEdit*>(focusWidget())) text->selectAll();
    };
    connect(this, &QWizard::currentIdChanged, this, selectFirst, Qt::QueuedConnection);
}

// A page refuses by throwing a Failure.
bool CAutoSheet::validateCurrentPage()
{
    bool valid = false;
    Guarded([&] {
        CommitNumbers(currentPage());
        valid = QWizard::validateCurrentPage();
    });
    return valid;
}
