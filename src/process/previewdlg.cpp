/*
 * Runs modal dialogs that preview number adjustments in a PreviewSession. In EditWithPreview, an
 * edit or a drag reaches a row's box, whose ValueChanged makes CNumberSliders emit Changed; the
 * handler there reads the values and hands a new routine to the session. The session's BusyChanged
 * drives the thin bar above the buttons. Content has to be added before exec, which translates,
 * places and focuses what it finds.
 */
#include "process/previewdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogplace.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QSlider>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Shows how far a preview has come, unless it takes only a moment.
QWidget* MakeBusyBar(PreviewSession& session)
{
    // The bar waits for the timer's first shot, so a preview done within 300 ms doesn't show it.
    // Later shots update it.
    constexpr int kInterval = 300; // ms
    auto* bar = new QProgressBar;
    bar->setFixedHeight(4);
    bar->setTextVisible(false);
    QSizePolicy policy = bar->sizePolicy();
    // While hidden, the bar keeps its 4 pixels in the layout, or the buttons would jump whenever
    // it comes or goes.
    policy.setRetainSizeWhenHidden(true);
    bar->setSizePolicy(policy);
    bar->hide();

    auto* timer = new QTimer(bar);
    timer->callOnTimeout(bar, [bar, session = QPointer(&session)] {
        const double done = session ? session->Fraction() : -1;
        // A maximum of 0, equal to the minimum, makes Qt show a bar without a known end: for a
        // negative fraction or a session that is gone. Otherwise 0.42 gives 42 of 100.
        bar->setMaximum(done < 0 ? 0 : 100);
        bar->setValue(qRound(100 * done));
        bar->show();
    });
    const auto follow = [=](bool busy) {
        bar->hide();
        busy ? timer->start(kInterval) : timer->stop();
    };
    QObject::connect(&session, &PreviewSession::BusyChanged, bar, follow);
    // The session may be busy already, and its signal for that came before the connection.
    follow(session.IsBusy());
    return bar;
}

// The keys begin in the first number, or else in the first control: the buttons were made before, and aren't to take
// Return.
void FocusFirstControl(QDialog& dialog)
{
    QWidget* first = nullptr;
    // The chain is a ring that leads back to the dialog. A box ends the search at once, even when
    // a slider was met before it.
    for (QWidget* widget = dialog.nextInFocusChain(); widget != &dialog; widget = widget->nextInFocusChain()) {
        const bool takesKeys = widget->focusPolicy() & Qt::TabFocus && widget->isEnabled() &&
                               widget->isVisibleTo(&dialog) && !qobject_cast<QPushButton*>(widget);
        if (takesKeys && qobject_cast<CNumEdit*>(widget)) return widget->setFocus(Qt::TabFocusReason);
        if (takesKeys && !first) first = widget;
    }
    if (first) first->setFocus(Qt::TabFocusReason);
}

} // namespace

CPreviewDlg::CPreviewDlg(QWidget* parent, const char* name, const QString& title, PreviewSession& session)
    : QDialog(parent), m_name(name), m_session(session), m_content(new QVBoxLayout), m_buttons(MakeOkCancel(this))
{
    setWindowTitle(title);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(m_content, 1);
    layout->addWidget(MakeBusyBar(session));
    layout->addWidget(m_buttons);
}

int CPreviewDlg::exec()
{
    glossan_dialog(this, m_name);
    MoveToCorner(*this);
    if (!focusWidget()) FocusFirstControl(*this);
    return QDialog::exec();
}

CNumberSliders::CNumberSliders(const QList<NumberField>& fields, QWidget* parent) : QWidget(parent)
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setColumnStretch(1, 1);
    for (const NumberField& field : fields)
        AddRow(*grid, field);
    SetFields(fields);
}

void CNumberSliders::AddRow(QGridLayout& grid, const NumberField& field)
{
    const int index = int(m_rows.size());
    auto* box = field.decimals == 0 ? new CNumEdit(int(field.min), int(field.max))
                                    : new CNumEdit(field.min, field.max, field.decimals);
    // A copy, since a reference into m_rows would dangle once a later row makes the vector grow.
    const Row row = m_rows.emplace_back(Row{new QLabel, new QSlider(Qt::Horizontal), box});
    row.label->setBuddy(row.box);
    row.slider->setObjectName(u"slider%1"_s.arg(index));
    row.slider->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    row.box->setObjectName(u"value%1"_s.arg(index));
    grid.addWidget(row.label, index, 0);
    grid.addWidget(row.slider, index, 1);
    grid.addWidget(row.box, index, 2);

    box->SetDelta(field.step);
    CoupleSlider(box, row.slider);
    connect(row.slider, &QSlider::sliderReleased, this, &CNumberSliders::Finished);
    connect(box, &CNumEdit::ValueChanged, this, [this, row] {
        emit Changed();
        // While the slider is held down, only Changed goes out, and its release brings Finished.
        // Typing in the box gives both.
        if (!row.slider->isSliderDown()) emit Finished();
    });
}

// Fields go to rows by position, so a shorter list would be read past its end. With box and slider
// silenced, neither Changed nor Finished goes out.
void CNumberSliders::SetFields(const QList<NumberField>& fields)
{
    for (int index = 0; const auto& [label, slider, box] : m_rows) {
        const NumberField& field = fields[index++];
        const QSignalBlocker boxBlocker(box), sliderBlocker(slider);
        label->setText(field.label);
        box->SetRange(field.min, field.max);
        box->SetDelta(field.step);
        box->SetValue(field.value);
        MatchSlider(box, slider);
        slider->setTickPosition(field.tickInterval > 0 ? QSlider::TicksBelow : QSlider::NoTicks);
        // The interval is counted in steps, so the step mustn't be 0. In floating point, 0.3 / 0.1
        // is slightly below 3: rounding gives 3, where truncation would give 2.
        slider->setTickInterval(int(std::lround(field.tickInterval / field.step)));
    }
}

QList<double> CNumberSliders::Values() const
{
    QList<double> values;
    for (const Row& row : m_rows)
        values << row.box->GetValue();
    return values;
}

std::optional<QList<double>> EditWithPreview(QWidget* parent, const char* name, const QString& title,
                                             const QList<NumberField>& fields, PreviewSession& session,
                                             const std::function<ImageRoutine(const QList<double>&)>& routineFor)
{
    CPreviewDlg dialog(parent, name, title, session);
    auto* sliders = new CNumberSliders(fields);
    dialog.Content()->addWidget(sliders);
    QPushButton* ok = dialog.Buttons()->button(QDialogButtonBox::Ok);
    ok->setEnabled(false);
    QObject::connect(sliders, &CNumberSliders::Changed, &dialog, [&] {
        ok->setEnabled(true);
        session.Preview(routineFor(sliders->Values()));
    });
    // The values are read while the dialog, which owns the sliders, still exists.
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    return sliders->Values();
}
