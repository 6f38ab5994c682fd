#include "camera/trigger/sequencepage.h"

#include "camera/exposuredlgs.h"
#include "camera/trigger/delaydlg.h"
#include "camera/trigger/pagefields.h"
#include "capture/live/exposuretime.h"
#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/iolines.h"
#include "widgets/chosenfile.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"
#include "widgets/presetmenu.h"
#include "widgets/timefield.h"

#include <QComboBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kDialog = "IDD_SEQUENCEPAGE";
constexpr int kMaxSteps = 255, kMaxNameLength = 255;

Preset PresetOf(const SequenceRecord& record)
{
    return {record.name, BuildSequenceBlob({record})};
}

SequenceRecord RecordOf(const Preset& preset)
{
    return {preset.name, ParseSequenceBlob(preset.data).at(0).steps};
}

PresetStorage SavedSequences(Profile& profile)
{
    return {.load =
                [&profile] {
                    QList<Preset> presets;
                    for (const SequenceRecord& record : LoadSavedSequences(profile))
                        presets << PresetOf(record);
                    return presets;
                },
            .save =
                [&profile](const QList<Preset>& presets) {
                    std::vector<SequenceRecord> records;
                    std::ranges::transform(presets, std::back_inserter(records), RecordOf);
                    StoreSavedSequences(profile, records);
                }};
}

PresetFile SequenceFile()
{
    return {.type = {glossan_dlgtext(kDialog, u"Text Files"_s), u"txt"_s},
            .serialize = [](const QList<Preset>& presets) { return SequenceToText(RecordOf(presets.front())); },
            .parse = [](const QByteArray& text) { return QList{PresetOf(ParseSequenceText(text))}; },
            .maxCount = int(kMaxSavedSequences),
            .holdsOne = true};
}

Failure RowFailure(size_t row, const QString& reason)
{
    return Failure("ids_linerr", {QString::number(row + 1), reason});
}

bool IsOutside(uint32_t value, const OptionRange& range)
{
    return value != 0 && (value < range.min || value > range.max);
}

template <class Dialog> std::optional<uint32_t> AskEntry(const EntryLimits& limits, QWidget* parent)
{
    Dialog dialog(limits, parent);
    return dialog.exec() == QDialog::Accepted ? std::optional(uint32_t(dialog.Result())) : std::nullopt;
}

} // namespace

CSequencePage::CSequencePage(Profile& profile, LiveCamera& camera, LiveSequence& sequence,
                             std::function<void(int steps)> applied)
    : m_profile(profile), m_camera(camera), m_sequence(sequence), m_applied(std::move(applied)),
      m_hasGain(camera.Range(CameraOptionCode::Gain).has_value()),
      m_saved(SavedSequences(profile), int(kMaxSavedSequences), kMaxNameLength),
      m_type(MakeKeyList("type", {"ids_dis", "ids_plan"})), m_number(MakeWholeField("number", 0, kMaxSteps, 3, u"0"_s)),
      m_list(new CListCtrlCy({glossan_string("ids_index"), glossan_string("ids_expti"), glossan_string("ids_gain"),
                              glossan_string("ids_delay")}))
{
    if (camera.Query<ISequencer>()) m_type->addItem(glossan_string("ids_hw"));
    m_type->setCurrentIndex(int(sequence.type) < m_type->count() ? int(sequence.type) : 0);
    m_number->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
    m_number->installEventFilter(this);
    LayOut();
    LoadSequenceIntoList(sequence.current);
    glossan_dialog(this, kDialog);

    connect(m_number, &CNumEdit::Stepped, this, [this] { SetRowCount(m_number->GetInt()); });
    connect(m_number, &CNumEdit::TextEdited, this, &CPreferencePage::Modified);
    connect(m_type, &QComboBox::currentIndexChanged, this, [this] {
        ShowSteps();
        emit Modified();
    });
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* item, int column) {
        OnCellDoubleClick(m_list->indexOfTopLevelItem(item), column);
    });
}

void CSequencePage::LayOut()
{
    auto* presets = new QPushButton(u"Preset"_s);
    presets->setAutoDefault(false);
    auto* menu = new QMenu(presets);
    presets->setMenu(menu);
    connect(menu, &QMenu::aboutToShow, this, [this, menu] { OnShowMenu(*menu); });

    auto* top = new QHBoxLayout;
    top->addWidget(m_type, 1);
    top->addWidget(new QLabel(u"Number:"_s));
    top->addWidget(m_number);
    top->addWidget(presets);
    auto* form = new QFormLayout(this);
    form->addRow(u"Type:"_s, top);
    form->addRow(m_list);

    m_list->setToolTip(u"Double-click a value to change it."_s);
    m_list->setColumnHidden(GainColumn, !m_hasGain);
    m_list->header()->setSectionResizeMode(QHeaderView::Stretch);
    for (const Column column : {ExposureColumn, GainColumn, DelayColumn})
        m_list->headerItem()->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);

    if (!m_profile.Get(TriggerOptions::kSeqLaunch)) return;
    m_launch = new TimeField(u"yyyy-MM-dd HH:mm:ss"_s, m_sequence.launchTime
                                                           ? QDateTime::fromSecsSinceEpoch(m_sequence.launchTime)
                                                           : QDateTime::currentDateTime());
    connect(m_launch, &QLineEdit::textChanged, this, &CPreferencePage::Modified);
    form->addRow(u"Launch Time:"_s, m_launch);
}

SequenceType CSequencePage::Type() const
{
    return SequenceType(m_type->currentIndex());
}

// Return in the number field makes the rows, and doesn't close the sheet. Leaving it does so without a message.
bool CSequencePage::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::FocusOut && isVisible() && m_number->IsValid() == CNumEdit::Validity::Valid)
        OnNumberReturn();
    if (event->type() != QEvent::KeyPress) return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
    Guarded([this] { OnNumberReturn(); });
    return true;
}

void CSequencePage::OnNumberReturn()
{
    SetRowCount(int(m_number->Commit()));
}

void CSequencePage::SetRowCount(int count)
{
    if (size_t(count) == m_steps.size()) return;
    m_steps.resize(size_t(count));
    ShowSteps();
    emit Modified();
}

void CSequencePage::LoadSequenceIntoList(const SequenceRecord& record)
{
    m_steps = record.steps;
    m_number->SetText(QString::number(m_steps.size()));
    ShowSteps();
    emit Modified();
}

// Disables the columns that the chosen type doesn't use.
void CSequencePage::ShowSteps()
{
    const int count = int(m_steps.size());
    while (m_list->topLevelItemCount() > count)
        delete m_list->takeTopLevelItem(m_list->topLevelItemCount() - 1);
    const QBrush grey = palette().brush(QPalette::Disabled, QPalette::Text);
    for (int row = 0; row < count; ++row) {
        QTreeWidgetItem* item =
            row < m_list->topLevelItemCount() ? m_list->topLevelItem(row) : new QTreeWidgetItem(m_list);
        const SequenceStep& step = m_steps[size_t(row)];
        const QString notSet = row == 0 ? glossan_string("ids_current") : QString();
        item->setText(IndexColumn, QString::number(row + 1));
        item->setText(ExposureColumn, step.exposureTime ? FormatExposureTime(step.exposureTime) : notSet);
        item->setText(GainColumn, step.gain ? QString::number(step.gain) : notSet);
        item->setText(DelayColumn, FormatDelay(step.delay));
        for (const Column column : {ExposureColumn, GainColumn, DelayColumn}) {
            const bool isUnused =
                Type() == SequenceType::Off || (Type() == SequenceType::Hardware && column == DelayColumn);
            item->setForeground(column, isUnused ? grey : QBrush());
            item->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
        }
    }
}

void CSequencePage::OnCellDoubleClick(int row, int column)
{
    if (column == IndexColumn) return;
    const auto value = AskValue(column);
    if (!value || size_t(row) >= m_steps.size()) return;
    SequenceStep& step = m_steps[size_t(row)];
    uint32_t& field = column == ExposureColumn ? step.exposureTime : column == GainColumn ? step.gain : step.delay;
    if (std::exchange(field, *value) == *value) return;
    ShowSteps();
    emit Modified();
}

std::optional<uint32_t> CSequencePage::AskValue(int column)
{
    if (column == DelayColumn) {
        CDelayDlg dialog(this);
        return dialog.exec() == QDialog::Accepted ? std::optional(dialog.ReadDelay()) : std::nullopt;
    }
    constexpr OptionValue kLongExposure = 10'000'000;
    const CameraOptionCode option =
        column == GainColumn ? CameraOptionCode::Gain : CameraOptionCode::TriggerExposureTime;
    const auto range = m_camera.Range(option);
    if (!range) return std::nullopt;
    const EntryLimits limits{range->min, range->max, m_camera.Get(option), true};
    if (column == GainColumn) return AskEntry<CGainDlg>(limits, this);
    return range->max < kLongExposure ? AskEntry<CExposureTimeDlg>(limits, this)
                                      : AskEntry<CExposureTimeSecDlg>(limits, this);
}

SequenceRecord CSequencePage::CollectSteps(bool allowEmpty)
{
    // An empty field stands for no steps. The list keeps them, in case a number is still to come.
    const std::optional<double> count = CommitUnlessEmpty(m_number);
    if (count) SetRowCount(int(*count));
    if (!count && allowEmpty) return {};
    if ((!count || m_steps.empty()) && !allowEmpty) {
        m_number->setFocus();
        throw Failure("ids_outofrange", {u"1"_s, QString::number(kMaxSteps)});
    }
    SequenceRecord record{.name = {}, .steps = m_steps};
    for (size_t row = 0; row < m_steps.size(); ++row) {
        CheckStep(row);
        if (!m_hasGain) record.steps[row].gain = 0;
    }
    return record;
}

void CSequencePage::CheckStep(size_t row) const
{
    const SequenceStep& step = m_steps[row];
    const auto times = m_camera.Range(CameraOptionCode::TriggerExposureTime),
               gains = m_camera.Range(CameraOptionCode::Gain);
    if (times && IsOutside(step.exposureTime, *times))
        throw RowFailure(row, FailureText(ExposureRangeError(times->min, times->max)));
    if (!gains) return;
    const QString gain = glossan_string("ids_gain") + u": "_s;
    if (row == 0 && step.exposureTime && !step.gain)
        throw RowFailure(row, gain + glossan_string("ids_inputv") + u' ' + glossan_string("ids_firststepgain"));
    if (IsOutside(step.gain, *gains))
        throw RowFailure(
            row, gain + glossan_string("ids_outofrange", {QString::number(gains->min), QString::number(gains->max)}));
}

void CSequencePage::Apply()
{
    if (!m_camera.IsOpen()) return;
    const SequenceRecord record = CollectSteps(true);
    if (Type() != SequenceType::Off && record.steps.empty()) {
        m_number->setFocus();
        throw Failure("ids_inputv");
    }
    if (m_launch && !m_launch->Read()) {
        m_launch->setFocus();
        throw Failure("ids_inputv");
    }
    // An import has changed the current sequence already; only the stored one tells what the camera has got.
    const QString& model = m_camera.Model().name;
    if (Type() != m_sequence.type || record.steps != m_sequence.current.steps ||
        record.steps != LoadModelSequence(m_profile, model).steps) {
        LoadHardwareSequence(*m_camera.Interface(), {.type = Type(), .current = record});
        m_sequence.type = Type();
        m_sequence.current = record;
        StoreModelSequence(m_profile, model, record);
    }
    if (m_launch) m_sequence.launchTime = std::max<int64_t>(0, m_launch->LocalTime().toSecsSinceEpoch());
    if (m_applied) m_applied(int(record.steps.size()));
}

void CSequencePage::OnShowMenu(QMenu& menu)
{
    menu.clear();
    menu.addAction(u"E&xport..."_s, this, [this] { Guarded([this] { ExportSequenceText(); }); })
        ->setEnabled(!m_steps.empty());
    menu.addAction(u"&Import..."_s, this, [this] { Guarded([this] { ImportSequence(); }); });
    glossan_menu(&menu);
    menu.addSeparator();

    PresetMenu presets{.store = m_saved,
                       .manager = {.dialog = "IDD_SEQUENCEMAN", .file = SequenceFile()},
                       .current = {},
                       .apply =
                           [this](const QByteArray& data) {
                               LoadSequenceIntoList(RecordOf({{}, data}));
                           },
                       .proposeName = [this] { return CollectSteps(false).name; }};
    if (!m_steps.empty()) presets.current = [this] { return PresetOf(CollectSteps(false)).data; };
    m_saved.Reload();
    FillPresetMenu(menu, this, presets);
}

void CSequencePage::ExportSequenceText()
{
    const SequenceRecord record = CollectSteps(false);
    const QString path = AskSavePath(this, SequenceFile().type);
    if (!path.isEmpty()) SaveChosenFile(this, path, SequenceToText(record));
}

void CSequencePage::ImportSequence()
{
    constexpr int64_t kMaxFileSize = 1 << 16;
    const QString path = AskOpenPath(this, SequenceFile().type);
    if (path.isEmpty()) return;
    const QByteArray text = ReadChosenFile(this, path, kMaxFileSize);
    if (!m_camera.IsOpen()) return;
    m_sequence.current = ParseSequenceText(text);
    LoadSequenceIntoList(m_sequence.current);
}
