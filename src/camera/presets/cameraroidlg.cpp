/*
 * Ties the selection rectangle of the live window to the region that the camera reads.
 * FollowLiveWindow finds the window's RoiLayer and shows it while the panel is expanded; the
 * layer's Changed signal then keeps the size on the button current. Apply sends the rectangle to
 * the camera, Maximum sends an empty one, and the menu sends a default or a stored preset through
 * SetRoi. The layer belongs to the window and can vanish at any time, so m_layer is tested before
 * use, and again after a dialog.
 */
#include "camera/camerapanel.h"
#include "camera/equalcolumns.h"
#include "camera/presets/register.h"
#include "camera/presets/roidlg.h"
#include "camera/presets/roimanager.h"
#include "capture/live/roilayer.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "widgets/dialogs.h"

#include <QMenu>
#include <QPointer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// Makes the rectangle that is drawn on the live picture, while this panel is open, the region that the camera reads.
class CCameraRoiDlg : public CCameraBaseDlg {
public:
    CCameraRoiDlg(Shell& shell, LiveCamera& camera);

    void UpdateFromCamera() override;
    void DetachCamera() override { m_size->setText({}); }
    void OnStateChanged(bool, uint32_t) override { UpdateEnabled(); }
    void OnGroupsChanged() override { FollowLiveWindow(); }

private:
    bool IsSdk() const { return KindOf(Camera().Model().type) == CameraKind::Sdk; }
    // An Sdk camera tells by itself whether its size is locked. For the others a recording or a
    // time lapse is what forbids a change.
    bool IsLocked() const
    {
        return IsSdk() ? Camera().IsSizeLocked() : (Camera().State() & (Recording | TimeLapse)) != 0;
    }
    Profile& GetProfile() const { return GetShell().GetServices().profile; }
    void FollowLiveWindow();
    void UpdateEnabled();
    void ShowSelectionSize();
    void OnSize();
    void OnApply();
    void OnShowMenu(QMenu& menu);
    void SetRoi(const QRect& video);

    // It becomes null by itself when the layer is destroyed, which makes FollowLiveWindow look for
    // the layer of the next window.
    QPointer<RoiLayer> m_layer; // of the live window
    QPushButton *m_size, *m_apply, *m_maximum, *m_preset;
};

CCameraRoiDlg::CCameraRoiDlg(Shell& shell, LiveCamera& camera) : CCameraBaseDlg(shell, camera)
{
    auto* layout = new QVBoxLayout(this);
    m_size = AddButton(*layout, "size", {}, [this] { OnSize(); });
    m_size->setToolTip(u"Drag the blue rectangle on the live image, or click here to type its place and size."_s);
    auto* row = new EqualColumns;
    layout->addLayout(row);
    m_apply = AddButton(*row, "apply", u"Apply"_s, [this] { OnApply(); });
    m_maximum = AddButton(*row, "maximum", u"Maximum"_s, [this] { Camera().ApplyLiveRoi({}); });
    m_preset = AddButton(*row, "preset", u"Preset"_s, [] {});
    auto* menu = new QMenu(this);
    m_preset->setMenu(menu);
    glossan_dialog(this, "IDD_CAMERAROI");
    // The menu is built anew each time it opens, so it shows the presets and the region of that
    // moment.
    connect(menu, &QMenu::aboutToShow, this, [=, this] { OnShowMenu(*menu); });
    connect(&shell.Events(), &ShellEvents::WindowOpened, this, &CCameraRoiDlg::FollowLiveWindow);
}

void CCameraRoiDlg::UpdateFromCamera()
{
    FollowLiveWindow();
    UpdateEnabled();
}

// Runs when the camera is updated, the groups change or a window opens. Without an open camera or
// a live window it leaves things as they are until the next call.
void CCameraRoiDlg::FollowLiveWindow()
{
    if (!m_layer) {
        CVideoFrame* window = Camera().IsOpen() ? CurrentVideoFrame(GetShell()) : nullptr;
        if (!window) return;
        m_layer = window->View()->FindLayer<RoiLayer>();
        // Connected only when a layer is newly found. Outside this branch, every call would add
        // another connection to the same layer.
        connect(m_layer, &RoiLayer::Changed, this, &CCameraRoiDlg::ShowSelectionSize);
    }
    m_layer->Show(IsExpanded());
    ShowSelectionSize();
}

void CCameraRoiDlg::UpdateEnabled()
{
    m_size->setEnabled(Camera().Model().roiSupported);
    for (QPushButton* button : {m_apply, m_maximum, m_preset})
        Lock(*button, IsLocked(), Camera().Model().roiSupported);
}

// Needs a layer if the model supports a region: it is called by FollowLiveWindow, after that has
// found one, and by the layer's own signal.
void CCameraRoiDlg::ShowSelectionSize()
{
    m_size->setText(Camera().Model().roiSupported ? SizeText(m_layer->Rect().size()) : QString());
}

void CCameraRoiDlg::OnSize()
{
    if (!m_layer) return;
    CRoiDlg dialog(window(), m_layer->Rect(), Camera().Geometry().GetLiveImageSize());
    // The live window may have been closed while the dialog was open, hence the second test of
    // m_layer.
    if (dialog.exec() == QDialog::Accepted && m_layer) m_layer->SetRect(dialog.Rect());
}

void CCameraRoiDlg::OnApply()
{
    if (!m_layer) return;
    if (m_layer->Rect().isNull()) throw Failure("ids_roitosmall"); // that would mean the whole frame
    Camera().ApplyLiveRoi(m_layer->Rect());
}

// A recording may have begun while the menu was open.
void CCameraRoiDlg::SetRoi(const QRect& video)
{
    if (Camera().Model().roiSupported && !IsLocked()) Camera().SetLiveRoi(video);
}

void CCameraRoiDlg::OnShowMenu(QMenu& menu)
{
    // The actions below get copies of the mode and the region, so they work with what was current
    // when the menu opened.
    const RoiMode mode = Camera().CurrentRoiMode();
    const QRect roi = Camera().Geometry().roi;
    // Each action runs inside Guarded, as a Failure must not leave a slot that Qt calls.
    const auto add = [this](QMenu& to, const QString& text, std::function<void()> action) {
        return to.addAction(text, this, [action = std::move(action)] { Guarded(action); });
    };
    // QMenu::clear removes the actions but doesn't delete submenus, so without this one more
    // "Load" menu would pile up at each opening.
    qDeleteAll(menu.findChildren<QMenu*>());
    menu.clear();
    add(menu, glossan_menutext(u"&Defaults"_s),
        [=, this] { SetRoi(IsSdk() ? LoadDefaultRoi(GetProfile(), mode) : QRect()); });
    menu.addSeparator();
    // An empty region stands for the whole frame, which leaves nothing to save.
    add(menu, glossan_string("ids_presetsave"), [=, this] {
        SaveRoiPresetAs(window(), GetProfile(), mode, roi);
    })->setEnabled(!roi.isNull());
    QMenu& load = *menu.addMenu(glossan_menutext(u"&Load"_s));
    for (RoiPreset& preset : LoadRoiPresets(GetProfile(), mode)) {
        // A single "&" would mark a shortcut key, so "A&B" is passed as "A&&B". The three texts go
        // in with one call of arg, so a name that contains "%2" isn't filled in itself.
        const QString text = u"%1 [%2]%3"_s.arg(preset.name.replace(u'&', u"&&"_s), SizeText(preset.rect.size()),
                                                preset.def ? u"*"_s : QString());
        // Presets are kept in the coordinates of the mode and are converted only when one is
        // chosen.
        add(load, text, [=, this] { SetRoi(mode.ToVideo(preset.rect)); });
    }
    if (load.isEmpty()) load.addAction(glossan_string("ids_none"))->setEnabled(false);
    menu.addSeparator();
    add(menu, glossan_string("ids_presetmanage"),
        [=, this] { ManageRoiPresets(window(), GetProfile(), mode, IsSdk()); });
}

} // namespace

void RegisterRoiPanel(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Roi, MakePanel<CCameraRoiDlg>});
}
