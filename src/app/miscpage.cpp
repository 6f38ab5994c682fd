#include "app/miscpage.h"

#include "app/settings.h"
#include "app/visualstyle.h"
#include "camera/groups.h"
#include "camera/settings.h"
#include "capture/live/settings.h"
#include "files/browser/settings.h"
#include "files/formats/naming.h"
#include "measure/calibration/graylayer.h"
#include "measure/panes/measurementpane.h"
#include "measure/panes/measuring.h"
#include "platform/glossan/glossan.h"
#include "view/save/exportoptionsdlg.h"
#include "view/settings.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QScreen>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

CMiscPage::CMiscPage(Shell& shell, Measuring* measuring)
    : m_shell(shell), m_profile(shell.GetServices().profile), m_settings(m_profile),
      m_external(new CPathEdit(CPathEdit::Kind::OpenFile))
{
    connect(&m_settings, &SettingControls::Modified, this, &CMiscPage::Modified);
    auto* left = new QVBoxLayout;
    left->addWidget(MakeGeneralGroup());
    if (measuring) {
        left->addWidget(MakeMeasuringGroup(*measuring));
        left->addWidget(MakeGrayGroup());
    }
    left->addStretch();
    auto* columns = new QHBoxLayout(this);
    columns->addLayout(left, 1);
    auto* right = new QVBoxLayout;
    right->addWidget(MakeCameraGroup(), 1);
    right->addWidget(MakeBrowserGroup());
    columns->addLayout(right, 1);
    glossan_dialog(this, "IDD_MISCPAGE");
    if (columns->sizeHint().width() > screen()->availableSize().width() / 2) // one below the other on small screens
        columns->setDirection(QBoxLayout::TopToBottom);
}

QWidget* CMiscPage::MakeGeneralGroup()
{
    auto* group = new QGroupBox(u"General"_s);
    auto& form = *new QFormLayout(group);
    AddLanguage(form);
    const auto setStyle = [this](int style) {
        m_profile.Set(ShellSettings::kVisualStyle, style);
        ApplyVisualStyle(VisualStyle(style));
    };
    QComboBox* styles = m_settings.MakeList(TextsOf({"ids_assystem", "ids_stylelight", "ids_styledark"}),
                                            m_profile.Get(ShellSettings::kVisualStyle), setStyle);
    styles->setObjectName(u"style"_s);
    form.addRow(u"&Visual style:"_s, styles);

    m_external->SetPath(m_profile.Get(ViewSettings::kExternalProgram));
    m_external->setToolTip(u"Images are opened with it by External Application"_s);
    connect(m_external, &CPathEdit::Changed, this, &CMiscPage::Modified);
    form.addRow(u"&External program:"_s, m_external);

    Naming& naming = m_shell.GetNaming();
    if (m_shell.GetServices().Astronomy()) // else the Quick Save page has this box
        form.addRow(m_settings.MakeCheck(u"Ask for the &name at each quick save"_s, naming.renameQuickSave,
                                         [&naming](bool ask) { naming.renameQuickSave = ask; }));
    form.addRow(m_settings.MakeCheck(u"Show the s&plash window at the start"_s, ShellSettings::kSplashWnd));
    return group;
}

void CMiscPage::AddLanguage(QFormLayout& form)
{
    const QStringList languages = glossan_list();
    if (languages.size() < 2) return;
    QStringList names{glossan_string("ids_assystem")};
    for (const QString& language : languages)
        names += glossan_name(language);
    const auto setLanguage = [this, languages](int index) {
        m_profile.Set(ShellSettings::kLanguageName, languages.value(index - 1, u"auto"_s));
    };
    const int current = int(languages.indexOf(m_profile.Get(ShellSettings::kLanguageName))) + 1;
    form.addRow(u"&Language:"_s, m_settings.MakeList(names, current, setLanguage));
    form.addRow(new QLabel(u"Another language appears with the next start."_s));
}

QWidget* CMiscPage::MakeMeasuringGroup(Measuring& measuring)
{
    auto* group = new QGroupBox(u"Measuring"_s);
    auto& form = *new QFormLayout(group);
    QComboBox* cursors = m_settings.MakeList(
        TextsOf({"ids_cursorcross", "ids_cursorthin", "ids_cursordot", "ids_none"}), measuring.ExchangeCursorSetting(),
        [&measuring](int cursor) { measuring.ExchangeCursorSetting(cursor); });
    cursors->setObjectName(u"Cursor"_s);
    form.addRow(u"C&ursor:"_s, cursors);
    form.addRow(m_settings.MakeCheck(u"Show the &measurement pane automatically"_s, kAutoMeasurePane));
    form.addRow(m_settings.MakeCheck(u"As&k for the label size when exporting"_s, CExportOptionsDlg::kShowDlg));
    return group;
}

QWidget* CMiscPage::MakeBrowserGroup()
{
    auto* group = new QGroupBox(u"Browser"_s);
    auto& form = *new QFormLayout(group);
    form.addRow(m_settings.MakeCheck(u"&Remember the folder"_s, BrowseSettings::kSaveCurrentDirectory));
    form.addRow(
        m_settings.MakeCheck(u"A &double click on a folder opens the browser"_s, BrowseSettings::kDblclickFolders));
    form.addRow(m_settings.MakeCheck(u"Show the &folders pane with the browser"_s, BrowseSettings::kAutoFoldersPane));
    return group;
}

QWidget* CMiscPage::MakeGrayGroup()
{
    auto* group = new QGroupBox(glossan_string("ids_toolbargray"));
    auto& form = *new QFormLayout(group);
    auto* mean = new QCheckBox(glossan_string("ids_mean"));
    mean->setChecked(true); // always shown
    mean->setEnabled(false);
    form.addRow(mean);
    for (const auto& [text, flag] : {std::pair("ids_sum", GraySum), std::pair("ids_starddev", GrayDeviation)}) {
        const auto store = [this, bit = flag](bool on) {
            const int others = m_profile.Get(kGrayLabelSetting) & ~bit;
            m_profile.Set(kGrayLabelSetting, on ? others | bit : others);
        };
        form.addRow(m_settings.MakeCheck(glossan_string(text), m_profile.Get(kGrayLabelSetting) & flag, store));
    }
    return group;
}

QWidget* CMiscPage::MakeCameraGroup()
{
    auto* group = new QGroupBox(u"Camera"_s);
    auto& form = *new QFormLayout;
    QComboBox* temperatures =
        m_settings.MakeList(TextsOf({"ids_ufahrenheit", "ids_ucelsius"}), m_profile.Get(CaptureSettings::kCentigrade),
                            [this](int celsius) { m_profile.Set(CaptureSettings::kCentigrade, celsius != 0); });
    temperatures->setObjectName(u"Centigrade"_s);
    form.addRow(u"&Gain:"_s, m_settings.MakeList(TextsOf({"ids_gainpercent", "ids_gainmultiple", "ids_gaindecibel"}),
                                                 PaneSettings::kGainShow));
    form.addRow(u"&Temperature:"_s, temperatures);
    form.addRow(u"Video &interpolation:"_s,
                m_settings.MakeList(TextsOf({"ids_default", "ids_scalenearest", "ids_scalelinear", "ids_scalecubic",
                                             "ids_scalearea", "ids_scalelanczos"}),
                                    CaptureSettings::kVideoInterp));
    form.addRow(u"&Quick save button:"_s,
                m_settings.MakeList(TextsOf({"ids_none", "ids_insteadofrecord", "ids_insteadofsnap"}),
                                    QuickSaveButtonSetting(m_shell.GetServices().edition)));

    auto* label = new QLabel(u"Groups of the &camera pane:"_s);
    label->setBuddy(MakePaneGroupList());
    auto* layout = new QVBoxLayout(group);
    layout->addLayout(&form);
    layout->addWidget(label);
    layout->addWidget(label->buddy(), 1);
    return group;
}

QWidget* CMiscPage::MakePaneGroupList()
{
    auto* list = new QListWidget;
    list->setObjectName(u"CameraSidebar"_s);
    for (const CameraPaneGroup& row : CameraPaneGroups()) {
        auto* item = new QListWidgetItem(GroupTitle(row.title), list);
        item->setCheckState(IsCameraPaneGroupEnabled(m_shell.GetServices(), row) ? Qt::Checked : Qt::Unchecked);
        if (!CanHideCameraPaneGroup(row)) item->setFlags(Qt::NoItemFlags);
        m_settings.Track(
            list, [item] { return item->checkState() == Qt::Checked; },
            [this, &row](int enabled) { EnableCameraPaneGroup(m_profile, row, enabled); });
    }
    connect(list, &QListWidget::itemChanged, this, &CMiscPage::Modified);
    return list;
}

void CMiscPage::Apply()
{
    const QString program = m_external->Path();
    const bool isNew = program != m_profile.Get(ViewSettings::kExternalProgram);
    if (isNew && !program.isEmpty() && QStandardPaths::findExecutable(program).isEmpty()) {
        m_external->setFocus();
        throw Failure("ids_notaprogram", {program});
    }
    m_profile.Set(ViewSettings::kExternalProgram, program);
    m_settings.StoreChanges();
}
