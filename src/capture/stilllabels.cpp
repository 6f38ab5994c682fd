#include "capture/stilllabels.h"

#include "capture/live/livecamera.h"
#include "capture/live/liverecorder.h"
#include "capture/live/settings.h"
#include "capture/targetlist.h"
#include "files/formats/capturedata.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/scopeview.h"

#include <QLineEdit>
#include <QSignalBlocker>
#include <QTimer>

namespace {

// What files say, and the text for it.
constexpr struct {
    const char* type;
    const char* textKey;
} kImageTypes[] = {
    {"Light", "ids_lightframe"}, {"Dark", "ids_darkframe"}, {"Flat", "ids_flatframe"}, {"Bias", "ids_biasframe"}};

} // namespace

CTargetBox::CTargetBox(Shell& shell, LiveCamera& camera, QWidget* parent)
    : SteadyList(parent), m_shell(shell), m_camera(camera)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr); // it would make M31 of M3
    setMinimumContentsLength(14);
    lineEdit()->setMaxLength(kMaxTargetLength);
    lineEdit()->setPlaceholderText(glossan_string("ids_na"));
    setToolTip(glossan_string("ids_currenttarget"));
    Fill();

    // Each letter counts at once: a capture may be taken by its key while the name is still being typed.
    connect(this, &QComboBox::editTextChanged, this, &CTargetBox::TakeTarget);
    connect(&camera, &LiveCamera::StateChanged, this, &CTargetBox::TakeTarget);
    connect(&shell.Events(), &ShellEvents::PreferencesChanged, this, &CTargetBox::Fill);
    connect(this, &QComboBox::activated, this, &CTargetBox::OnTyped);
    connect(lineEdit(), &QLineEdit::editingFinished, this, &CTargetBox::OnTyped);
    connect(lineEdit(), &QLineEdit::returnPressed, this, &CTargetBox::GiveKeysBack);
}

void CTargetBox::hidePopup()
{
    SteadyList::hidePopup();
    // Only a choice follows at once. Without one, a name may be typed now.
    const auto choice = connect(this, &QComboBox::activated, this, &CTargetBox::GiveKeysBack);
    QTimer::singleShot(0, this, [choice] { disconnect(choice); });
}

// The next keys are meant for the picture, and would change the target of the next files.
void CTargetBox::GiveKeysBack()
{
    if (CScopeView* view = m_shell.GetFrontView().Get(); view && window()->focusWidget() == this) view->setFocus();
}

void CTargetBox::Fill()
{
    const QSignalBlocker quiet(this);
    clear();
    addItems(TargetNameList(m_shell.GetServices().paths));
    addItem(glossan_string("ids_na"));
    ShowTarget();
}

void CTargetBox::ShowTarget()
{
    const QSignalBlocker quiet(this);
    const QString& target = m_shell.GetNaming().currentTarget;
    const bool isNone = target == QLatin1String(kCurrentTarget.defaultValue);
    setCurrentIndex(isNone ? count() - 1 : findText(target));
    setEditText(isNone ? QString() : target);
}

// The files of a running series wait for the whole name: they would go into a folder for each letter.
void CTargetBox::TakeTarget()
{
    const bool isSeries = (m_camera.State() & (TimeLapse | TriggerRunning)) || m_camera.Recorder().IsBatch();
    if (isSeries && lineEdit()->isModified()) return;
    Naming& naming = m_shell.GetNaming();
    const QString before = naming.currentTarget, text = currentText();
    naming.SetTarget(text == glossan_string("ids_na") ? QString() : text);
    if (naming.currentTarget != before) emit m_camera.MetadataChanged();
}

void CTargetBox::OnTyped()
{
    lineEdit()->setModified(false);
    TakeTarget();
    ShowTarget();
    const QString target = m_shell.GetNaming().currentTarget;
    if (target == QLatin1String(kCurrentTarget.defaultValue)) return;
    if (const QString written = QString::fromLatin1(FitsText(target)); written != target)
        ShowNotice(m_shell, glossan_string("ids_targetinfits", {written}));
}

CImageTypeBox::CImageTypeBox(Shell& shell, LiveCamera& camera, QWidget* parent) : SteadyList(parent)
{
    Profile& profile = shell.GetServices().profile;
    for (const auto& row : kImageTypes)
        addItem(glossan_string(row.textKey), QLatin1String(row.type));
    setToolTip(glossan_string("ids_fitsimagetype"));
    setFocusPolicy(Qt::TabFocus); // after a choice, too, the keys stay with the picture
    setCurrentIndex(std::max(0, findData(profile.Get(CaptureSettings::kImageType))));
    connect(this, &QComboBox::currentIndexChanged, this,
            [this, &profile] { profile.Set(CaptureSettings::kImageType, currentData().toString()); });
    connect(this, &QComboBox::currentIndexChanged, &camera, &LiveCamera::MetadataChanged);
}
