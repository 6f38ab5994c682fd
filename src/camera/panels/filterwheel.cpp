/*
 * Drives a filter wheel reached through the camera and lets the user name its slots.
 * UpdateFromCamera queries the wheel, starts the poll timer and opens the wheel; DetachCamera lets
 * go of it. Commands pass through Drive, which checks for a lost wheel after a failure and hands
 * the failure on, or else refreshes the status. While m_wheel is null, commands do nothing and the
 * slot buttons are disabled. Slot count and names live in the profile, where the dialog and the
 * panel both find them.
 */
#include "platform/sarnix/filterwheel.h"
#include "camera/camerapanel.h"
#include "camera/markbuttons.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

constexpr char kSection[] = "Fw", kFilterWheelName[] = "IDD_FW";
constexpr IntSetting kSlots{kSection, "Slot", 7};
constexpr BoolSetting kUnidirectional{kSection, "Dir", true};
constexpr int kSlotCounts[] = {5, 7, 8};

// Keeps to the counts that the dialog offers: 8 stays 8, while 6 becomes the default 7.
int UsualSlotCount(int count)
{
    return std::ranges::count(kSlotCounts, count) ? count : kSlots.defaultValue;
}

// Keys count from zero, so the slot shown as 1 is stored as Name0.
QString SlotName(const Profile& profile, int slot)
{
    return profile.GetProfileString(QLatin1String(kSection), u"Name%1"_s.arg(slot));
}

// Asks how many slots the wheel has, and stores their names.
class CFwDlg : public QDialog {
public:
    CFwDlg(QWidget* parent, Profile& profile, int slotCount);
    int SlotCount() const { return m_counts->currentData().toInt(); }
    void accept() override;

private:
    void FillList();
    void Rename();

    Profile& m_profile;
    QComboBox* m_counts = new QComboBox;
    CListCtrlCy* m_list = new CListCtrlCy({glossan_string("ids_index"), glossan_string("ids_name")});
};

CFwDlg::CFwDlg(QWidget* parent, Profile& profile, int slotCount) : QDialog(parent), m_profile(profile)
{
    setWindowTitle(GroupTitle("ids_fw"));
    for (const int count : kSlotCounts)
        m_counts->addItem(glossan_dlgtext(kFilterWheelName, u"%1 slots"_s).arg(count), count);
    // The count must be one of kSlotCounts to be found; the panel ensures it with UsualSlotCount.
    m_counts->setCurrentIndex(m_counts->findData(slotCount));
    m_list->setSelectionMode(QAbstractItemView::SingleSelection);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Interactive);
    m_list->setColumnWidth(0, m_list->sizeHint().width() / 3);
    auto* grid = new QGridLayout(this);
    auto* buttons = new QVBoxLayout;
    grid->addWidget(m_counts, 0, 0);
    grid->addWidget(m_list, 1, 0);
    grid->addLayout(buttons, 1, 1);
    grid->addWidget(MakeOkCancel(this), 2, 0, 1, 2);
    QPushButton* rename = AddButton(*buttons, "rename", u"Rename..."_s, [this] { Rename(); });
    buttons->addStretch();
    rename->setEnabled(false);
    glossan_dialog(this, kFilterWheelName);
    // Filled by hand before the signals are connected, so choosing the initial count above doesn't
    // fill the list a first time.
    FillList();

    connect(m_counts, &QComboBox::currentIndexChanged, this, &CFwDlg::FillList);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &CFwDlg::Rename);
    connect(m_list, &QTreeWidget::itemSelectionChanged, rename,
            [this, rename] { rename->setEnabled(m_list->CurrentRow() >= 0); });
}

// Adds or removes rows only at the end, so names typed but not yet stored survive in the rows that
// stay. Going from 7 to 5 drops the last two rows; going on to 8 adds three, with their names from
// the profile.
void CFwDlg::FillList()
{
    while (m_list->topLevelItemCount() > SlotCount())
        delete m_list->topLevelItem(m_list->topLevelItemCount() - 1);
    for (int slot = m_list->topLevelItemCount(); slot < SlotCount(); ++slot)
        new QTreeWidgetItem(m_list, {QString::number(slot + 1), SlotName(m_profile, slot)});
}

void CFwDlg::Rename()
{
    QTreeWidgetItem* row = m_list->topLevelItem(m_list->CurrentRow());
    // Without a current row the index is -1, for which Qt returns null.
    if (!row) return;
    // An empty name is allowed: the slot's button then shows its number again.
    if (const auto name = AskName(this, {.text = row->text(1), .maxLength = 32, .required = false}))
        row->setText(1, *name);
}

void CFwDlg::accept()
{
    // Relies on FillList having made a row for each slot of the chosen count. Names stored for
    // higher slots stay in the profile and return with a larger count.
    for (int slot = 0; slot < SlotCount(); ++slot)
        m_profile.WriteProfileString(QLatin1String(kSection), u"Name%1"_s.arg(slot),
                                     m_list->topLevelItem(slot)->text(1));
    QDialog::accept();
}

// Moves the filter wheel, and asks it once a second where it stands. The camera keeps the wheel open.
class CCameraFwDlg : public CCameraBaseDlg {
public:
    CCameraFwDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void DetachCamera() override;
    void EnableControls(bool) override {} // no preset holds anything of the wheel

private:
    Profile& Settings() const { return GetShell().GetServices().profile; }
    void OpenWheel();
    void Drive(const std::function<void(IFilterWheel&)>& command);
    void CheckWheelLost();
    void RefreshWheelStatus();
    void ShowState(const char* key);
    void SetSlotTexts();
    void EnableSlots();
    void Define();

    // Not owned. Null without a camera, without a wheel, or after an external wheel was lost.
    IFilterWheel* m_wheel = nullptr;
    int m_slotCount = UsualSlotCount(Settings().Get(kSlots));
    QTimer m_poll;
    ImplMarkButton* m_slots = new ImplMarkButton;
    QPushButton *m_define, *m_calibrate;
    QLabel* m_status = new QLabel;
};

CCameraFwDlg::CCameraFwDlg(Shell& shell, LiveCamera& camera) : CCameraBaseDlg(shell, camera)
{
    auto* unidirectional = new QCheckBox(u"Unidirectional"_s);
    unidirectional->setChecked(Settings().Get(kUnidirectional));
    auto* rows = new QVBoxLayout(this);
    auto* buttons = new QHBoxLayout;
    rows->addWidget(m_slots);
    rows->addLayout(buttons);
    rows->addWidget(unidirectional);
    rows->addWidget(m_status);
    m_define = AddButton(*buttons, "define", u"Define..."_s, [this] { Define(); });
    m_calibrate = AddButton(*buttons, "calibrate", u"Calibrate"_s, [this] { Drive(&IFilterWheel::Calibrate); });
    glossan_dialog(this, kFilterWheelName);
    SetSlotTexts();
    EnableSlots();
    RefreshWheelStatus();

    connect(unidirectional, &QCheckBox::clicked, this, [this](bool on) { Settings().Set(kUnidirectional, on); });
    connect(m_slots, &ImplMarkButton::Clicked, this, [=, this](int slot) {
        // Guarded takes the failure that Drive throws on. The direction is read at the click, so a
        // changed check box counts from the next move.
        Guarded([&] { Drive([&](IFilterWheel& wheel) { wheel.MoveTo(slot, unidirectional->isChecked()); }); });
    });
    m_poll.callOnTimeout(this, &CCameraFwDlg::RefreshWheelStatus);
}

void CCameraFwDlg::UpdateFromCamera()
{
    m_wheel = Camera().Query<IFilterWheel>();
    // Started before the wheel is opened, so that CheckWheelLost can stop it if opening fails.
    // Started afterwards, it would go on polling a lost wheel.
    if (m_wheel) m_poll.start(1000);
    Guarded([this] { OpenWheel(); });
    // Opening may have changed the slot count or lost the wheel, so the buttons are laid out after
    // it.
    EnableSlots();
    RefreshWheelStatus();
}

void CCameraFwDlg::DetachCamera()
{
    // Cleared first, because EnableSlots and RefreshWheelStatus both go by it.
    m_wheel = nullptr;
    m_poll.stop();
    m_slots->SetMark(-1);
    EnableSlots();
    RefreshWheelStatus();
}

void CCameraFwDlg::OpenWheel()
{
    Drive([this](IFilterWheel& wheel) {
        // A built-in wheel, or one that can't tell its slots, is given the stored count. Otherwise
        // the wheel's own count wins and is stored, after UsualSlotCount has fitted it to the
        // buttons.
        if (wheel.IsBuiltIn() || !wheel.KnowsSlotCount()) return wheel.SetSlotCount(m_slotCount);
        Settings().Set(kSlots, m_slotCount = UsualSlotCount(wheel.SlotCount()));
    });
}

void CCameraFwDlg::Drive(const std::function<void(IFilterWheel&)>& command)
{
    if (!m_wheel) return;
    try {
        command(*m_wheel);
    } catch (const Failure&) {
        // Must run before the failure leaves, so that the panel is already up to date when the
        // caller handles it.
        CheckWheelLost();
        throw;
    }
    // Shows a started motion at once instead of at the next tick of the timer.
    RefreshWheelStatus();
}

// After a failure. A wheel in the camera stays as long as the camera does.
void CCameraFwDlg::CheckWheelLost()
{
    // A failure alone doesn't end the polling; the wheel must say that it is lost. Both callers
    // make sure that m_wheel isn't null.
    if (!m_wheel->IsLost()) return;
    if (!m_wheel->IsBuiltIn()) m_wheel = nullptr;
    // Stops for a built-in wheel, too, although its pointer is kept. The next UpdateFromCamera
    // starts the timer again.
    m_poll.stop();
    EnableSlots();
}

// While the wheel moves, the mark stays where it was.
void CCameraFwDlg::RefreshWheelStatus()
{
    if (!m_wheel) return ShowState("ids_ioctrlnc");
    try {
        const std::optional<int> slot = m_wheel->Slot();
        ShowState(slot ? "ids_idle" : "ids_motion");
        if (slot) m_slots->SetMark(*slot);
    } catch (const Failure&) {
        // Failures end here and are shown as text, since the timer calls this, too, and would
        // otherwise repeat them every second.
        ShowState("ids_error");
        CheckWheelLost();
    }
}

void CCameraFwDlg::ShowState(const char* key)
{
    m_status->setText(u"%1: %2"_s.arg(glossan_string("ids_st"), glossan_string(key)));
}

void CCameraFwDlg::SetSlotTexts()
{
    // Captions go to the hidden buttons as well, so a larger slot count needs no new texts.
    for (int slot = 0; slot < ImplMarkButton::kMaxButtons; ++slot) {
        const QString name = SlotName(Settings(), slot);
        m_slots->Button(slot).SetCaption(name.isEmpty() ? QString::number(slot + 1) : name);
    }
}

void CCameraFwDlg::EnableSlots()
{
    m_slots->LayoutMarkButtons(m_slotCount);
    m_slots->setEnabled(m_wheel);
    m_calibrate->setEnabled(m_wheel);
    // A built-in wheel can be moved and calibrated, but its slots can't be defined.
    m_define->setEnabled(m_wheel && !m_wheel->IsBuiltIn());
}

void CCameraFwDlg::Define()
{
    CFwDlg dialog(this, Settings(), m_slotCount);
    if (dialog.exec() != QDialog::Accepted) return;
    // Comes before the count is compared, because names may have changed while the count did not.
    SetSlotTexts();
    // The exchange stores the new count and returns the old one: 7 against 7 ends here, 7 against
    // 5 goes on with m_slotCount already 5.
    if (std::exchange(m_slotCount, dialog.SlotCount()) == dialog.SlotCount()) return;
    Settings().Set(kSlots, m_slotCount);
    EnableSlots();
    // Does nothing if the wheel went away while the dialog was open; the new count is stored all
    // the same.
    Drive([this](IFilterWheel& wheel) { wheel.SetSlotCount(m_slotCount); });
}

} // namespace

void RegisterFilterWheelPanel(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::FilterWheel, MakePanel<CCameraFwDlg>});
}
