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

namespace {
QStringList Texts(std::initializer_list<const char*> keys)
{
    QStringList texts;
    for (const char* key : keys)
        texts += glossan_string(key);
    return texts;
}
} // namespace

CMiscPage::CMiscPage(Shell& shell, Measuring* measuring)
    : m_shell(shell), m_profile(shell.GetServices().profile), m_external(new CPathEdit(CPathEdit::Kind::OpenFile))
{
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
    AddList(form, u"&Visual style:"_s, Texts({"ids_assystem", "ids_stylelight", "ids_styledark"}),
            m_profile.Get(ShellSettings::kVisualStyle), setStyle)
        ->setObjectName(u"style"_s);

    m_external->SetPath(m_profile.Get(ViewSettings::kExternalProgram));
    m_external->setToolTip(u"Images are opened with it by External Application"_s);
    connect(m_external, &CPathEdit::Changed, this, &CMiscPage::Modified);
    form.addRow(u"&External program:"_s, m_external);

    Naming& naming = m_shell.GetNaming();
    if (m_shell.GetServices().Astronomy()) // else the Quick Save page has this box
        AddCheck(form, u"Ask for the &name at each quick save"_s, naming.renameQuickSave,
                 [&naming](bool ask) { naming.renameQuickSave = ask; });
    AddCheck(form, u"Show the s&plash window at the start"_s, ShellSettings::kSplashWnd);
    return group;
}

void CMiscPage::AddLanguage(QFormLayout& form)
{
    const QStringList languages = glossan_list();
    if (languages.size() < 2) return;
    QStringList names{glossan_string("ids_assystem")};
    for (const QString& language : languages)
        names += glossan_name(language);
    AddList(form, u"&Language:"_s, names, int(languages.indexOf(m_profile.Get(ShellSettings::kLanguageName))) + 1,
            [this, languages](int index) {
                m_profile.Set(ShellSettings::kLanguageName, languages.value(index - 1, u"auto"_s));
            });
    form.addRow(new QLabel(u"Another language appears with the next start."_s));
}

QWidget* CMiscPage::MakeMeasuringGroup(Measuring& measuring)
{
    auto* group = new QGroupBox(u"Measuring"_s);
    auto& form = *new QFormLayout(group);
    AddList(form, u"C&ursor:"_s, Texts({"ids_cursorcross", "ids_cursorthin", "ids_cursordot", "ids_none"}),
            measuring.ExchangeCursorSetting(), [&measuring](int cursor) { measuring.ExchangeCursorSetting(cursor); })
        ->setObjectName(u"Cursor"_s);
    AddCheck(form, u"Show the &measurement pane automatically"_s, kAutoMeasurePane);
    AddCheck(form, u"As&k for the label size when exporting"_s, CExportOptionsDlg::kShowDlg);
    return group;
}

QWidget* CMiscPage::MakeBrowserGroup()
{
    auto* group = new QGroupBox(u"Browser"_s);
    auto& form = *new QFormLayout(group);
    AddCheck(form, u"&Remember the folder"_s, BrowseSettings::kSaveCurrentDirectory);
    AddCheck(form, u"A &double click on a folder opens the browser"_s, BrowseSettings::kDblclickFolders);
    AddCheck(form, u"Show the &folders pane with the browser"_s, BrowseSettings::kAutoFoldersPane);
    return group;
}

QWidget* CMiscPage::MakeGrayGroup()
{
    auto* group = new QGroupBox(glossan_string("ids_toolbargray"));
    auto& form = *new QFormLayout(group);
    AddCheck(form, glossan_string("ids_mean"), true, [](bool) {})->setEnabled(false); // always shown
    for (const auto& [text, flag] : {std::pair("ids_sum", GraySum), std::pair("ids_starddev", GrayDeviation)})
        AddCheck(form, glossan_string(text), m_profile.Get(kGrayLabelSetting) & flag, [this, bit = flag](bool on) {
            const int others = m_profile.Get(kGrayLabelSetting) & ~bit;
            m_profile.Set(kGrayLabelSetting, on ? others | bit : others);
        });
    return group;
}

QWidget* CMiscPage::MakeCameraGroup()
{
    auto* group = new QGroupBox(u"Camera"_s);
    auto& form = *new QFormLayout;
    AddList(form, u"&Gain:"_s, Texts({"ids_gainpercent", "ids_gainmultiple", "ids_gaindecibel"}),
            PaneSettings::kGainShow);
    AddList(form, u"&Temperature:"_s, Texts({"ids_ufahrenheit", "ids_ucelsius"}),
            m_profile.Get(CaptureSettings::kCentigrade),
            [this](int celsius) { m_profile.Set(CaptureSettings::kCentigrade, celsius != 0); })
        ->setObjectName(u"Centigrade"_s);
    AddList(form, u"Video &interpolation:"_s,
            Texts({"ids_default", "ids_scalenearest", "ids_scalelinear", "ids_scalecubic", "ids_scalearea",
                   "ids_scalelanczos"}),
            CaptureSettings::kVideoInterp);
    AddList(form, u"&Quick save button:"_s, Texts({"ids_none", "ids_insteadofrecord", "ids_insteadofsnap"}),
            QuickSaveButtonSetting(m_shell.GetServices().edition));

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
        Track([item] { return item->checkState() == Qt::Checked; },
              [this, &row](int enabled) { EnableCameraPaneGroup(m_profile, row, enabled); });
    }
    connect(list, &QListWidget::itemChanged, this, &CMiscPage::Modified);
    return list;
}

QCheckBox* CMiscPage::AddCheck(QFormLayout& form, const QString& text, bool value, std::function<void(bool)> store)
{
    auto* box = new QCheckBox(text);
    box->setChecked(value);
    connect(box, &QCheckBox::toggled, this, &CMiscPage::Modified);
    form.addRow(box);
    Track([box] { return box->isChecked(); }, std::move(store));
    return box;
}

QCheckBox* CMiscPage::AddCheck(QFormLayout& form, const QString& text, const BoolSetting& setting)
{
    QCheckBox* box = AddCheck(form, text, m_profile.Get(setting), [=, this](bool on) { m_profile.Set(setting, on); });
    box->setObjectName(QLatin1String(setting.name));
    return box;
}

QComboBox* CMiscPage::AddList(QFormLayout& form, const QString& label, const QStringList& items, int index,
                              std::function<void(int)> store)
{
    auto* list = new QComboBox;
    list->addItems(items);
    list->setCurrentIndex(index);
    connect(list, &QComboBox::currentIndexChanged, this, &CMiscPage::Modified);
    form.addRow(label, list);
    Track([list] { return list->currentIndex(); }, std::move(store));
    return list;
}

QComboBox* CMiscPage::AddList(QFormLayout& form, const QString& label, const QStringList& items,
                              const IntSetting& setting)
{
    QComboBox* list = AddList(form, label, items, m_profile.Get(setting) - setting.min,
                              [=, this](int index) { m_profile.Set(setting, setting.min + index); });
    list->setObjectName(QLatin1String(setting.name));
    return list;
}

void CMiscPage::Track(std::function<int()> value, std::function<void(int)> store)
{
    m_stores.push_back([stored = value(), value, store = std::move(store)]() mutable {
        if (std::exchange(stored, value()) != value()) store(stored);
    });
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
    for (auto& store : m_stores)
        store();
}
