#include "camera/trigger/triggercontrols.h"

#include "camera/exposuredlgs.h"
#include "camera/trigger/triggersheet.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/shell.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QApplication>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;
using enum TriggerRunState;
using Option = CameraOptionCode;

namespace {

constexpr const char* kControlsName = "IDD_CAMERATRIGGER";
constexpr auto kRefuse = CNumEdit::Policy::Refuse;

// The fields share what room the pane has.
CNumEdit* Narrow(CNumEdit* field, const char* name, int digits)
{
    field->setObjectName(QLatin1String(name));
    field->findChild<QLineEdit*>()->setMaxLength(digits);
    field->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    return field;
}

bool IsValid(const CNumEdit* field)
{
    return field->IsValid() == CNumEdit::Validity::Valid;
}

bool Holds(const std::optional<OptionRange>& range, double value)
{
    return range && value >= double(range->min) && value <= double(range->max);
}

} // namespace

CTriggerControls::CTriggerControls(Shell& shell, LiveCamera& camera, TriggerRun& run)
    : m_shell(shell), m_camera(camera), m_run(run), m_source(new QComboBox)
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    const auto addRow = [layout](std::initializer_list<QWidget*> widgets) {
        auto* row = new QHBoxLayout;
        layout->addLayout(row);
        for (QWidget* widget : widgets)
            row->addWidget(widget, qobject_cast<QLabel*>(widget) ? 0 : 1);
    };
    m_source->setObjectName("source");
    m_source->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    addRow({new QLabel(u"Trigger Source:"_s), m_source});
    layout->addLayout(MakeFields());
    addRow({m_single = MakeRunButton("single", Single), m_loop = MakeRunButton("loop", Loop)});
    m_multiple = MakeRunButton("multiple", Multiple);
    m_count = Narrow(new CNumEdit(1, kMaxTriggerCount, kRefuse), "count", 5);
    m_count->SetFailureKeys("ids_intminmax", "ids_integerinvalid");
    m_count->SetValue(shell.GetServices().profile.Get(kTriggerCount));
    m_options = new QPushButton(u"Options..."_s);
    m_options->setObjectName("options");
    m_options->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    addRow({m_multiple, m_count, m_options});
    glossan_dialog(this, kControlsName);

    ConnectFields();
    connect(m_options, &QPushButton::clicked, this, [this] { Guarded([this] { OnTriggerOptions(); }); });
    connect(&run, &TriggerRun::LaunchDue, this, [this] { Guarded([this] { Start(Multiple); }); });
    connect(m_source, &QComboBox::activated, this, [this](int index) {
        Guarded([&] {
            if (index == m_run.Source()) return; // chosen again
            if (!m_run.IsIdle()) ShowNotice(m_shell, glossan_string("ids_triggersourceended"));
            m_run.SelectSource(index);
            Arm();
        });
    });
}

QGridLayout* CTriggerControls::MakeFields()
{
    const auto timeField = [](const char* name) { return Narrow(new CNumEdit(0.0, 999'999.0, 0, kRefuse), name, 6); };
    m_seconds = timeField("s");
    m_milliseconds = timeField("ms");
    m_microseconds = timeField("us");
    m_gain = Narrow(new CNumEdit(0, 0, kRefuse), "gain", 5);
    m_gain->SetFailureKeys("ids_triggergainrange", "ids_triggergaininvalid");
    m_gainLabel = new QLabel(u"Gain:"_s);

    auto* grid = new QGridLayout;
    grid->setSpacing(2);
    grid->addWidget(new QLabel(u"Exposure Time:"_s), 0, 0, 1, 3);
    grid->addWidget(m_gainLabel, 0, 3);
    const struct {
        CNumEdit* field;
        QString unit;
        int share;
    } columns[] = {{m_seconds, u"s"_s, 4},
                   {m_milliseconds, u"ms"_s, 5},
                   {m_microseconds, glossan_string("ids_us"), 5},
                   {m_gain, {}, 6}};
    for (int column = 0; const auto& [field, unit, share] : columns) {
        if (!unit.isEmpty()) grid->addWidget(new QLabel(unit), 1, column, Qt::AlignHCenter);
        grid->addWidget(field, 2, column);
        grid->setColumnStretch(column++, share);
    }
    grid->setObjectName("fields");
    return grid;
}

// While its run goes on, it is the Stop of it.
QPushButton* CTriggerControls::MakeRunButton(const char* name, TriggerRunState state)
{
    auto* button = new QPushButton;
    button->setObjectName(QLatin1String(name));
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    connect(button, &QPushButton::clicked, this,
            [this, state] { Guarded([&] { m_run.State() == state ? m_run.Stop() : Start(state); }); });
    return button;
}

// An external trigger may come at any time, so what is valid counts while it is typed. Enter tells what isn't.
void CTriggerControls::ConnectFields()
{
    const auto onChange = [this](CNumEdit* field, const std::function<void()>& apply) {
        for (const auto signal : {&CNumEdit::TextEdited, &CNumEdit::Stepped})
            connect(field, signal, this, [apply] { Guarded(apply); });
    };
    const auto onEnter = [this](CNumEdit* field, const std::function<void()>& apply) {
        connect(field, &QAbstractSpinBox::editingFinished, this, [field, apply] {
            if (field->hasFocus()) Guarded(apply); // else it was only left
        });
    };
    for (CNumEdit* field : {m_seconds, m_milliseconds, m_microseconds}) {
        onChange(field, [this] {
            if (AppliesAtOnce()) m_run.PutValues({.exposureTime = ValidValues().exposureTime});
        });
        onEnter(field, [this] {
            const OptionValue time = AppliesAtOnce() ? ParseTriggerExposure() : 0;
            if (!time) return;
            m_run.PutValues({.exposureTime = time});
            ShowTriggerExposure(m_camera.Get(Option::TriggerExposureTime));
        });
    }
    onChange(m_gain, [this] {
        m_gainEdited = true;
        if (AppliesAtOnce()) m_run.PutValues({.gain = ValidValues().gain});
    });
    onEnter(m_gain, [this] {
        if (AppliesAtOnce()) m_run.PutValues({.gain = ValidateGainEdit()});
    });
    onChange(m_count, [this] { ApplyTriggerCount(); });
    onEnter(m_count, [this] { ApplyTriggerCount(); });
}

bool CTriggerControls::AppliesAtOnce() const
{
    return m_run.Mode() == LiveTriggerMode::External && !m_run.Runs(SequenceType::Hardware);
}

void CTriggerControls::ApplyTriggerCount()
{
    if (m_run.Mode() == LiveTriggerMode::External && !m_count->IsEmpty())
        m_run.ApplyTriggerCount(int(m_count->Commit()));
}

void CTriggerControls::ShowGain(bool shown)
{
    m_gainLabel->setVisible(shown);
    m_gain->setVisible(shown);
    findChild<QGridLayout*>(u"fields"_s)->setColumnStretch(3, shown ? 6 : 0);
}

void CTriggerControls::UpdateFromCamera()
{
    m_source->clear();
    for (const char* key : m_run.Sources())
        m_source->addItem(glossan_string(key));
    m_source->setCurrentIndex(m_run.Source());
    if (m_run.IsIdle()) ShowValues();
    Arm();
}

void CTriggerControls::ShowValues()
{
    const OptionRange gain = m_camera.Range(Option::Gain).value_or(OptionRange());
    m_gain->SetRange(double(gain.min), double(gain.max));
    m_gain->SetValue(double(m_camera.Get(Option::Gain)));
    m_gainEdited = false;
    const OptionRange time = m_camera.Range(Option::TriggerExposureTime).value_or(OptionRange());
    m_seconds->SetRange(0, double(time.max / 1'000'000));
    ShowTriggerExposure(m_camera.Get(Option::TriggerExposureTime));
}

void CTriggerControls::ShowTriggerExposure(OptionValue time)
{
    m_seconds->SetText(QString::number(time / 1'000'000));
    m_milliseconds->SetText(QString::number(time / 1000 % 1000));
    m_microseconds->SetText(QString::number(time % 1000));
}

// 0: there is none that can be used.
OptionValue CTriggerControls::ParseTriggerExposure()
{
    const double time = TypedExposureTime(m_seconds, m_milliseconds, m_microseconds);
    const auto range = m_camera.Range(Option::TriggerExposureTime);
    if (Holds(range, time)) return OptionValue(time);
    if (!range || time == 0 || m_seconds->IsEmpty() || m_milliseconds->IsEmpty() || m_microseconds->IsEmpty()) return 0;
    QMessageBox box(QMessageBox::Information, QApplication::applicationDisplayName(),
                    FailureText(ExposureRangeError(range->min, range->max)), QMessageBox::Ok | QMessageBox::Cancel,
                    this);
    box.setDefaultButton(QMessageBox::Cancel);
    if (box.exec() == QMessageBox::Ok) ShowTriggerExposure(time < double(range->min) ? range->min : range->max);
    return 0;
}

// 0 for a camera without gain.
int CTriggerControls::ValidateGainEdit()
{
    const auto range = m_camera.Range(Option::Gain);
    if (!range) return 0;
    try {
        return int(m_gain->Commit());
    } catch (const Failure& failure) {
        throw Failure(failure.Key(), {QString::number(range->min), QString::number(range->max)});
    }
}

std::optional<TriggerValues> CTriggerControls::CheckedValues()
{
    const OptionValue time = ParseTriggerExposure();
    if (!time) return std::nullopt;
    return TriggerValues{time, ValidateGainEdit()};
}

// Without a word: what isn't valid is left out.
TriggerValues CTriggerControls::ValidValues() const
{
    TriggerValues values{.gain = IsValid(m_gain) ? m_gain->GetInt() : 0};
    try {
        const double time = TypedExposureTime(m_seconds, m_milliseconds, m_microseconds);
        if (Holds(m_camera.Range(Option::TriggerExposureTime), time)) values.exposureTime = OptionValue(time);
    } catch (const Failure&) { // no number yet
    }
    return values;
}

void CTriggerControls::OnVideoMode()
{
    if (m_run.Mode() == LiveTriggerMode::Video) return;
    m_run.SetVideoMode();
    if (m_gainEdited || m_run.HasSequence()) m_run.PutValues({.gain = ValidValues().gain}); // not the last step's
}

void CTriggerControls::OnTriggerMode()
{
    if (m_run.Mode() != LiveTriggerMode::Video) return;
    m_run.SetTriggerMode();
    m_run.PutValues({.exposureTime = ValidValues().exposureTime});
    ShowValues();
    Arm();
}

void CTriggerControls::Arm()
{
    if (m_run.Mode() != LiveTriggerMode::External) return;
    if (m_camera.Model().Has(CameraFlag::SingleTrigger)) m_count->SetValue(1);
    TriggerValues values = ValuesOfSequence();
    const TriggerValues typed = ValidValues();
    if (!values.exposureTime) values.exposureTime = typed.exposureTime;
    if (!values.gain) values.gain = typed.gain;
    m_run.Arm(values, m_count->GetInt());
    if (m_run.HasSequence()) ShowValues();
}

// A sequence needs of the fields only what its first step leaves open.
TriggerValues CTriggerControls::ValuesOfSequence() const
{
    if (!m_run.HasSequence()) return {};
    const SequenceStep& first = m_run.Sequence().current.steps.front();
    return {first.exposureTime, int(first.gain)};
}

void CTriggerControls::Start(TriggerRunState state)
{
    if (!m_run.AllowsSoftwareRuns()) return;
    TriggerValues values = state == Multiple ? ValuesOfSequence() : TriggerValues();
    if (!values.exposureTime) values.exposureTime = ParseTriggerExposure();
    if (!values.exposureTime) return;
    if (!values.gain) values.gain = ValidateGainEdit();
    const int count = state == Multiple ? int(m_count->Commit()) : 1;
    if (count > 1 && m_run.Mode() == LiveTriggerMode::External && m_camera.Model().Has(CameraFlag::SingleTrigger))
        return;
    m_run.Start(state, values, count);
    if (state != Multiple || !m_run.HasSequence()) ShowValues();
}

void CTriggerControls::OnTriggerOptions()
{
    const auto setSequenceCount = [this](int steps) {
        if (m_run.HasSequence()) m_count->SetValue(steps);
        UpdateTriggerControls();
    };
    m_run.PutValues(ValidValues()); // a new sequence begins with them

    // External triggers go on coming while the sheet is open, so what is applied counts at once.
    SequenceRecord armed = m_run.Sequence().current;
    const auto arm = [&] {
        armed = m_run.Sequence().current;
        Arm();
    };
    const QObject whileShown;
    connect(&m_shell.Events(), &ShellEvents::PreferencesChanged, &whileShown, [&] { Guarded(arm); });
    ShowTriggerSheet(
        this, m_shell, m_camera, m_run.Sequence(),
        {.sequenceApplied = setSequenceCount, .triggerMixChanged = [this] { m_run.OnTriggerMixChanged(); }});
    if (!m_run.IsAvailable()) return;             // the camera has gone meanwhile
    if (m_run.Sequence().current != armed) arm(); // an import counts without being applied
    m_run.ScheduleLaunch();
    UpdateTriggerControls();
}

void CTriggerControls::UpdateTriggerControls()
{
    const CameraModelInfo& model = m_camera.Model();
    const bool runs = m_run.AllowsSoftwareRuns(), isIdle = m_run.IsIdle();
    m_source->setEnabled(model.Has(CameraFlag::ExternalTrigger));
    for (QWidget* widget :
         std::initializer_list<QWidget*>{m_seconds, m_milliseconds, m_microseconds, m_gain, m_options})
        widget->setEnabled(isIdle);
    m_count->setEnabled(isIdle && (runs || !model.Has(CameraFlag::SingleTrigger)));

    const auto update = [&](QPushButton* button, TriggerRunState state, const QString& caption) {
        button->setText(m_run.State() == state ? glossan_string("ids_stop") : caption);
        button->setEnabled(runs && (isIdle || m_run.State() == state));
    };
    update(m_single, Single, glossan_dlgtext(kControlsName, u"Single"_s));
    update(m_loop, Loop, glossan_dlgtext(kControlsName, u"Loop"_s));
    update(m_multiple, Multiple,
           m_run.HasSequence() ? glossan_string("ids_squ") : glossan_dlgtext(kControlsName, u"Multiple"_s));
}
