/*
 * Offers the presets of the camera in a list and hands loading, saving, overwriting and managing
 * to a PresetKeeper. UpdateFromCamera makes the keeper and fills the list, and DetachCamera drops
 * both. OnSelChangePreset sets the buttons from the chosen row, the keeper and the camera's state,
 * so it runs whenever one of these changes. A handler that may wait for the user holds its own
 * reference to the keeper and compares it with the member afterwards, to notice that the camera
 * has gone or changed.
 */
#include "camera/camerapanel.h"
#include "camera/equalcolumns.h"
#include "camera/presets/presetkeeper.h"
#include "camera/presets/register.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// Saves all settings of the camera under a name, and loads them again. The first of the list are the factory's.
class CCameraPresetDlg : public CCameraBaseDlg {
public:
    CCameraPresetDlg(Shell& shell, LiveCamera& camera);

    void UpdateFromCamera() override;
    void DetachCamera() override;
    void OnStateChanged(bool, uint32_t) override { OnSelChangePreset(); }
    void EnableControls(bool) override {} // the list stays on what was loaded

private:
    // Row 0 is the factory's, so it gives -1 and row 3 gives preset 2. An empty list has the index
    // -1 and gives -2.
    int ChosenPreset() const { return m_list->currentIndex() - 1; }
    void FillPresetList(int selection);
    void OnSelChangePreset();
    void OnLoad();
    void OnSave();
    void OnManagement();

    std::shared_ptr<PresetKeeper> m_keeper; // a dialog holds it, too: the camera may be pulled while that is open
    QComboBox* m_list;
    QPushButton *m_load, *m_save, *m_overwrite, *m_manage;
};

CCameraPresetDlg::CCameraPresetDlg(Shell& shell, LiveCamera& camera)
    : CCameraBaseDlg(shell, camera), m_list(new QComboBox)
{
    m_list->setObjectName("presets");
    m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // long names don't widen the pane
    auto *first = new EqualColumns, *second = new EqualColumns;
    m_load = AddButton(*first, "load", u"Load"_s, [this] { OnLoad(); });
    m_save = AddButton(*first, "save", u"Save..."_s, [this] { OnSave(); });
    m_overwrite = AddButton(*second, "overwrite", u"Overwrite"_s, [this] { m_keeper->Overwrite(ChosenPreset()); });
    m_manage = AddButton(*second, "manage", u"Management..."_s, [this] { OnManagement(); });
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_list);
    layout->addLayout(first);
    layout->addLayout(second);
    glossan_dialog(this, "IDD_CAMERAPRESET");
    connect(m_list, &QComboBox::currentIndexChanged, this, &CCameraPresetDlg::OnSelChangePreset);
}

void CCameraPresetDlg::UpdateFromCamera()
{
    m_keeper = MakePresetKeeper(Camera(), GetShell().GetServices().paths);
    FillPresetList(0);
}

void CCameraPresetDlg::DetachCamera()
{
    // This must come before the clearing, which emits currentIndexChanged: OnSelChangePreset then
    // finds no keeper and disables the buttons.
    m_keeper.reset();
    m_list->clear();
}

// Without a keeper the list has just the factory row. A selection outside the new list, such as
// that of a preset since deleted, falls back to row 0.
void CCameraPresetDlg::FillPresetList(int selection)
{
    QStringList names{glossan_string("ids_fset")};
    if (m_keeper)
        for (const Preset& preset : m_keeper->Storage().load())
            names << preset.name;
    m_list->clear();
    m_list->addItems(names);
    m_list->setCurrentIndex(selection >= 0 && selection < names.size() ? selection : 0);
    // Setting an index that is already current emits nothing, so the buttons are brought up to
    // date here in any case.
    OnSelChangePreset();
}

void CCameraPresetDlg::OnSelChangePreset()
{
    const bool isPreset = m_list->currentIndex() > 0;
    const bool needsItsSize = Camera().IsSizeLocked() || (Camera().State() & TakingStill); // presets may change it
    const bool isBusy = KindOf(Camera().Model().type) == CameraKind::Sdk && needsItsSize;
    // Being busy holds back the factory row alone: with the size locked on an Sdk camera, row 0
    // can't be loaded but row 1 can.
    Lock(*m_load, isBusy && !isPreset, m_keeper != nullptr);
    m_overwrite->setEnabled(m_keeper && isPreset);
    m_save->setEnabled(m_keeper != nullptr);
    m_manage->setEnabled(m_keeper != nullptr);
}

// The factory settings read the whole sensor; the others leave the size as it is.
void CCameraPresetDlg::OnLoad()
{
    const auto keeper = m_keeper;
    const int preset = ChosenPreset();
    const bool readsAll = preset == PresetKeeper::kFactorySettings && KindOf(Camera().Model().type) == CameraKind::Sdk;
    const auto bin = Camera().Range(CameraOptionCode::HardwareBin);
    if (readsAll && !MayChangeReadout(GetShell(), Camera(), 0, bin ? bin->defaultValue : 0)) return;
    // If the keeper was replaced or dropped during the question above, the chosen index belongs to
    // another list, and nothing is loaded.
    if (keeper == m_keeper) keeper->Load(preset);
}

void CCameraPresetDlg::OnSave()
{
    const auto keeper = m_keeper;
    // The search is exact and case-sensitive, and it covers the factory row, so a preset can't
    // take that name either.
    const auto isTaken = [this](const QString& name) { return m_list->findText(name) >= 0; };
    const auto name = AskName(window(), {.maxLength = PresetKeeper::kMaxNameLength, .isTaken = isTaken});
    if (!name || keeper != m_keeper) return;
    keeper->Save(*name);
    // The selection stays on its row, as the new preset isn't what was loaded.
    FillPresetList(m_list->currentIndex());
}

void CCameraPresetDlg::OnManagement()
{
    // The functions of the storage and the file may point into the keeper, so this reference must
    // live as long as the store and the dialog do.
    const auto keeper = m_keeper;
    PresetStore store(keeper->Storage(), INT_MAX, PresetKeeper::kMaxNameLength);
    if (ManagePresets(window(), store, {.dialog = "IDD_PRESETMAN", .file = keeper->File(), .canReorder = true}))
        FillPresetList(0);
}

} // namespace

void RegisterPresetPanel(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Preset, MakePanel<CCameraPresetDlg>});
}
