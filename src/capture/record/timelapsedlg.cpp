#include "capture/record/timelapsedlg.h"

#include "base/text.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"
#include "widgets/settingbox.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileInfo>
#include <QFormLayout>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

struct Keys {
    BoolSetting everyFrame, limited;
    IntSetting interval, shots;
};
constexpr Keys kMicroscope{.everyFrame = {"Auto", "CaptureAll"},
                           .limited = {"Auto", "Limit", true},
                           .interval = {"Auto", "Slot", 6, 1, 86400},
                           .shots = {"Auto", "Times", 100, 1, 99999}};
constexpr Keys kAstronomy{.everyFrame = {"Autoastro", "AutoastroAll"},
                          .limited = {"Autoastro", "bAutoastroTimes", true},
                          .interval = {"Autoastro", "AutoastroInteval", 6, 1, 86400},
                          .shots = {"Autoastro", "AutoastroTimes", 100, 1, 99999}};
constexpr BoolSetting kVideo{"Auto", "Avi"};
constexpr BoolSetting kCompressed{"Auto", "Mjpg"};
constexpr IntSetting kQuality{"Auto", "Quality", 100, 25, 100};
constexpr IntSetting kRate{"Auto", "FrameRate", 5, 1, 30};

const Keys& KeysOf(Shell& shell)
{
    return shell.GetServices().Astronomy() ? kAstronomy : kMicroscope;
}

} // namespace

CTimelapseDlg::CTimelapseDlg(Shell& shell, bool raw) : CBatchSaveDlg(shell, raw), m_shell(shell)
{
    setWindowTitle(u"Time-lapse"_s);
    AddRows();
    AddVideoRows();
    ShowValues();
    ShowKind();
    connect(m_everyInterval, &QRadioButton::toggled, m_interval, &QWidget::setEnabled);
    connect(m_limited, &QCheckBox::toggled, m_shots, &QWidget::setEnabled);
    connect(m_compressed, &QCheckBox::toggled, m_quality, &QWidget::setEnabled);
    connect(m_kind, &QComboBox::currentIndexChanged, this, &CTimelapseDlg::ShowKind);
    glossan_dialog(this, "IDD_AUTO");
}

void CTimelapseDlg::AddRows()
{
    const Profile& profile = m_shell.GetServices().profile;
    const Keys& keys = KeysOf(m_shell);
    auto* form = static_cast<QFormLayout*>(layout());
    m_everyInterval = new QRadioButton(u"One image &every:"_s);
    m_everyInterval->setObjectName(QStringLiteral("everyInterval"));
    m_interval = MakeSettingBox(profile, keys.interval, u"s"_s);
    m_everyFrame = new QRadioButton(u"Every frame of the &camera"_s);
    m_everyFrame->setObjectName(QStringLiteral("everyFrame"));
    m_limited = new QCheckBox(u"N&umber of images:"_s);
    m_limited->setObjectName(QStringLiteral("limited"));
    m_shots = MakeSettingBox(profile, keys.shots);
    m_kind = new QComboBox;
    m_kind->setObjectName(QStringLiteral("kind"));
    m_kind->addItems({u"Single images"_s, u"One video (AVI)"_s});
    int row = 0;
    form->insertRow(row++, m_everyInterval, m_interval);
    form->insertRow(row++, m_everyFrame);
    form->insertRow(row++, m_limited, m_shots);
    form->insertRow(row, u"Save &as:"_s, m_kind);
    form->setRowVisible(row++, !m_shell.GetServices().Astronomy());
    m_firstVideoRow = row;
    findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->setText(u"&Start"_s);
}

void CTimelapseDlg::AddVideoRows()
{
    const Profile& profile = m_shell.GetServices().profile;
    auto* form = static_cast<QFormLayout*>(layout());
    m_file = new CPathEdit(CPathEdit::Kind::SaveFile);
    m_file->setObjectName(QStringLiteral("file"));
    m_file->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    const QString folder = m_shell.GetNaming().GetSaveFolder(u"Auto"_s, false);
    m_file->SetPath(QDir(folder).filePath(FormatTimestamp(1) + u".avi"_s));
    m_compressed = new QCheckBox(u"Com&press the images, quality:"_s);
    m_compressed->setObjectName(QStringLiteral("compressed"));
    m_quality = MakeSettingBox(profile, kQuality, u"%"_s);
    m_rate = MakeSettingBox(profile, kRate);
    int row = m_firstVideoRow;
    form->insertRow(row++, u"&File:"_s, m_file);
    form->insertRow(row++, u"Images sho&wn per second:"_s, m_rate);
    form->insertRow(row++, m_compressed, m_quality);
    m_firstImageRow = row;
}

void CTimelapseDlg::ShowValues()
{
    const Profile& profile = m_shell.GetServices().profile;
    const Keys& keys = KeysOf(m_shell);
    const bool everyFrame = profile.Get(keys.everyFrame);
    m_everyFrame->setChecked(everyFrame);
    m_everyInterval->setChecked(!everyFrame);
    m_interval->setEnabled(!everyFrame);
    m_limited->setChecked(profile.Get(keys.limited));
    m_shots->setEnabled(m_limited->isChecked());
    m_kind->setCurrentIndex(!m_shell.GetServices().Astronomy() && profile.Get(kVideo));
    m_compressed->setChecked(profile.Get(kCompressed));
    m_quality->setEnabled(m_compressed->isChecked());
    (everyFrame ? static_cast<QWidget*>(m_everyFrame) : m_interval)->setFocus();
}

// Only what applies can be seen.
void CTimelapseDlg::ShowKind()
{
    auto* form = static_cast<QFormLayout*>(layout());
    const bool video = m_kind->currentIndex() == 1;
    const int buttons = form->rowCount() - 1;
    for (int row = m_firstVideoRow; row < buttons; ++row)
        form->setRowVisible(row, (row < m_firstImageRow) == video);
    adjustSize();
}

// As it is typed, with the folder and the extension that it may leave out.
QString CTimelapseDlg::VideoPath() const
{
    if (m_file->Path().isEmpty()) throw Failure("ids_stepdir");
    const QFileInfo file(m_file->Path());
    const QString folder = MakeOutputFolder(m_shell, file.path());
    const QString extension = file.suffix().compare("avi"_L1, Qt::CaseInsensitive) == 0 ? QString()
                              : file.fileName().endsWith(u'.')                          ? u"avi"_s
                                                                                        : u".avi"_s;
    return QDir(folder).filePath(file.fileName() + extension);
}

void CTimelapseDlg::accept()
{
    if (m_kind->currentIndex() == 0) {
        CBatchSaveDlg::accept();
        if (result() == QDialog::Accepted) Store();
        return;
    }
    Guarded([this] {
        m_file->setFocus();
        const QString path = VideoPath();
        if (QFileInfo::exists(path)) {
            if (!AskYesNo(this, glossan_string("ids_savedlgreplace", {path}))) return;
            if (!QFile::remove(path)) throw Failure("ids_savefilefail2", {path});
        }
        m_result = ShotVideo{.path = path, .framesPerSecond = m_rate->GetInt()};
        if (m_compressed->isChecked()) m_result->quality = m_quality->GetInt();
        Store();
        QDialog::accept();
    });
}

void CTimelapseDlg::Store()
{
    Profile& profile = m_shell.GetServices().profile;
    const Keys& keys = KeysOf(m_shell);
    profile.Set(keys.everyFrame, m_everyFrame->isChecked());
    profile.Set(keys.limited, m_limited->isChecked());
    profile.Set(keys.interval, m_interval->GetInt());
    profile.Set(keys.shots, m_shots->GetInt());
    if (m_shell.GetServices().Astronomy()) return;
    profile.Set(kVideo, m_result.has_value());
    if (!m_result) return;
    profile.Set(kCompressed, m_compressed->isChecked());
    profile.Set(kQuality, m_quality->GetInt());
    profile.Set(kRate, m_rate->GetInt());
}

TimeLapseSettings CTimelapseDlg::Settings() const
{
    return {.everyFrame = m_everyFrame->isChecked(),
            .interval = m_interval->GetInt(),
            .shots = m_limited->isChecked() ? m_shots->GetInt() : 0};
}
