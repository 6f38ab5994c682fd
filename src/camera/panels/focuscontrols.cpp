/*
 * Builds the buttons, the slider and the number dialog with which a panel drives a motor. Input
 * travels from a Qt signal through Guarded into the function the caller handed over. A position to
 * be shown travels the other way through ShowPosition, which blocks the signals so that showing
 * doesn't command a move. AskMotorValue stands apart: its callers count in whole parts, while the
 * dialog shows units.
 */
#include "camera/panels/focuscontrols.h"

#include "base/failure.h"
#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QLineEdit>
#include <QStyleHints>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

CRepeatButton::CRepeatButton(Sign sign, const QString& objectName, std::function<void()> step, int delayMs)
{
    setText(sign == Plus ? u"+"_s : u"−"_s);
    setObjectName(objectName + (sign == Plus ? u'+' : u'-'));
    setMinimumWidth(sizeHint().height());
    setAutoRepeat(true);
    setAutoRepeatDelay(delayMs);
    // As a property: later versions of Qt call the function deprecated.
    const int rate = QGuiApplication::styleHints()->property("keyboardAutoRepeatRate").toInt();
    // A rate of 30 per second gives 1000 / 30 = 33 ms. A missing property reads as 0, which would
    // divide by zero without the fallback.
    setAutoRepeatInterval(rate > 0 ? 1000 / rate : 250);
    connect(this, &QToolButton::clicked, this, [step = std::move(step)] { Guarded(step); });
}

CAfButton::CAfButton(const QString& objectName, const QString& widestText, std::function<void()> action)
{
    setObjectName(objectName);
    setAutoRaise(true);
    setFixedWidth(fontMetrics().horizontalAdvance(widestText + u'0'));
    connect(this, &QToolButton::clicked, this, [action = std::move(action)] { Guarded(action); });
}

CMotorSlider::CMotorSlider(const QString& objectName, std::function<void(int)> moveTo) : QSlider(Qt::Vertical)
{
    setObjectName(objectName);
    // Without tracking, a drag gives one valueChanged, on release, instead of a move for each
    // position passed.
    setTracking(false);
    setMinimumHeight(fontMetrics().height() * 7);
    connect(this, &QSlider::valueChanged, this,
            [moveTo = std::move(moveTo)](int position) { Guarded([&] { moveTo(position); }); });
}

void CMotorSlider::ShowPosition(int minimum, int maximum, int position)
{
    if (isSliderDown()) return;
    // setRange can clamp the value and setValue changes it; either would reach moveTo if the
    // signals weren't blocked.
    const QSignalBlocker blocker(this);
    setRange(minimum, maximum);
    setPageStep(std::max(1, (maximum - minimum) / 20));
    setValue(position);
}

std::optional<int> AskMotorValue(QWidget* parent, const MotorQuestion& question)
{
    constexpr auto kRefuse = CNumEdit::Policy::Refuse;
    constexpr double kRounding = 1 + 1e-12; // so that 2.3 are 23 tenths
    const double parts = question.parts;
    const bool isWhole = question.decimals == 0;
    QDialog dialog(parent);
    dialog.setWindowTitle(question.title);
    // Whole numbers take their limits undivided, so such a question needs parts = 1 to agree with
    // the value divided below.
    auto* edit = isWhole ? new CNumEdit(question.minimum, question.maximum, kRefuse)
                         : new CNumEdit(question.minimum / parts, question.maximum / parts, question.decimals, kRefuse);
    edit->SetFailureKeys("ids_outofrange", isWhole ? "ids_integerinvalid" : "ids_inputv");
    edit->ShowSpinButtons(isWhole);
    const qsizetype longest =
        std::max(QString::number(question.minimum).size(), QString::number(question.maximum).size());
    if (isWhole) edit->findChild<QLineEdit*>()->setMaxLength(std::max(4, int(longest)));
    if (!question.unit.isEmpty()) edit->SetSuffix(question.unit);
    edit->SetValue(question.value / parts);
    auto* layout = new QVBoxLayout(&dialog);
    layout->addWidget(edit);
    layout->addWidget(MakeOkCancel(&dialog));
    glossan_dialog(&dialog, question.templateName);
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    // Binary fractions can fall short: 0.29 * 100 gives 28.999..., which int() would cut to 28;
    // the tiny factor lifts it over 29.
    return int(edit->GetValue() * parts * kRounding);
}
