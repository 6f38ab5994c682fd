#include "capture/stilllabels.h"

#include "capture/live/livecamera.h"
#include "capture/live/settings.h"
#include "files/formats/capturedata.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/scopeview.h"

#include <QLineEdit>
#include <QSignalBlocker>

namespace {

constexpr TextSetting kLastTargets{"Settings", "LastTargets"}; // a line for each
constexpr qsizetype kMaxTargets = 10;
constexpr int kMaxTargetLength = 100; // also a name of folders

// What files say, and the text for it.
constexpr struct {
    const char* type;
    const char* textKey;
} kImageTypes[] = {
    {"Light", "ids_lightframe"}, {"Dark", "ids_darkframe"}, {"Flat", "ids_flatframe"}, {"Bias", "ids_biasframe"}};

} // namespace

CTargetBox::CTargetBox(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QComboBox(parent), m_shell(shell),
      m_targets(shell.GetServices().profile.Get(kLastTargets).split(QLatin1Char('\n'), Qt::SkipEmptyParts))
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setMinimumContentsLength(14);
    lineEdit()->setMaxLength(kMaxTargetLength);
    setToolTip(glossan_string("ids_currenttarget"));
    Fill(m_targets);
    const QString& target = shell.GetNaming().currentTarget;
    setEditText(target == QLatin1String(kCurrentTarget.defaultValue) ? glossan_string("ids_notarget") : target);

    // Each letter counts at once: a capture may be taken by its key while the name is still being typed.
    connect(this, &QComboBox::editTextChanged, this, [this](const QString& text) {
        m_shell.GetNaming().SetTarget(text == glossan_string("ids_notarget") ? QString() : text);
    });
    connect(this, &QComboBox::editTextChanged, &camera, &LiveCamera::MetadataChanged);
    connect(lineEdit(), &QLineEdit::editingFinished, this, &CTargetBox::Remember);
    connect(lineEdit(), &QLineEdit::returnPressed, this, [this] {
        if (CScopeView* view = m_shell.GetFrontView().Get()) view->setFocus();
    });
}

void CTargetBox::Fill(const QStringList& targets)
{
    const QSignalBlocker quiet(this);
    const QString text = currentText();
    clear();
    addItems(targets);
    addItem(glossan_string("ids_notarget"));
    setEditText(text);
}

void CTargetBox::Remember()
{
    const QString target = m_shell.GetNaming().currentTarget;
    if (target == QLatin1String(kCurrentTarget.defaultValue)) return setEditText(glossan_string("ids_notarget"));
    if (const QString written = QString::fromLatin1(FitsText(target)); written != target)
        ShowNotice(m_shell, glossan_string("ids_targetinfits", {written}));
    if (m_targets.value(0) == target) return;
    m_targets.removeAll(target);
    m_targets.prepend(target);
    m_targets = m_targets.first(std::min(m_targets.size(), kMaxTargets));
    m_shell.GetServices().profile.Set(kLastTargets, m_targets.join(QLatin1Char('\n')));
    Fill(m_targets);
}

CImageTypeBox::CImageTypeBox(Shell& shell, LiveCamera& camera, QWidget* parent) : QComboBox(parent)
{
    Profile& profile = shell.GetServices().profile;
    for (const auto& row : kImageTypes)
        addItem(glossan_string(row.textKey), QLatin1String(row.type));
    setToolTip(glossan_string("ids_fitsimagetype"));
    setCurrentIndex(std::max(0, findData(profile.Get(CaptureSettings::kImageType))));
    connect(this, &QComboBox::currentIndexChanged, this,
            [this, &profile] { profile.Set(CaptureSettings::kImageType, currentData().toString()); });
    connect(this, &QComboBox::currentIndexChanged, &camera, &LiveCamera::MetadataChanged);
}
