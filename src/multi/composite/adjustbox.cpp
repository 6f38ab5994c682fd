/*
 * Builds the controls for shifting a channel and setting its levels, and reports what the user
 * asks for. Buttons and sliders don't change m_shown: they emit Changed with a modified copy, and
 * the owner answers by calling Show with the adjustment that now holds. Each step starts from
 * m_shown, so without that answer a second click would ask for the same offset again.
 */
#include "multi/composite/adjustbox.h"

#include "widgets/dialogs.h"
#include "widgets/icons.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>
#include <QSlider>
#include <QStyleHints>

using namespace Qt::StringLiterals;

namespace {

// The two extra zeros leave room for the frame and margins around the widest text. Without focus,
// the field stays out of the tab order.
QLineEdit* MakeReadout(const QString& widest)
{
    auto* edit = new QLineEdit;
    edit->setReadOnly(true);
    edit->setFocusPolicy(Qt::NoFocus);
    edit->setAlignment(Qt::AlignCenter);
    edit->setFixedWidth(edit->fontMetrics().horizontalAdvance(widest + u"00"_s));
    return edit;
}

// Milliseconds between the steps of a button that is held: as those of a key.
int RepeatInterval()
{
    // The rate counts repeats per second: 30 gives 1000 / 30 = 33 ms. A missing property reads as
    // 0 and falls back to 250 ms, which also avoids a division by zero.
    const int rate = QApplication::styleHints()->property("keyboardAutoRepeatRate").toInt();
    return rate > 0 ? 1000 / rate : 250;
}

} // namespace

AdjustBox::AdjustBox()
    : QGroupBox(u"Adjust"_s), m_all(new QRadioButton(u"A&ll"_s)), m_selected(new QRadioButton(u"&Selected"_s))
{
    m_all->setObjectName(u"all"_s);
    m_selected->setObjectName(u"selected"_s);
    // Stands before the connection, so that the first choice doesn't emit TargetChanged. One
    // connection is enough, as the two radio buttons exclude each other and m_all toggles with
    // either choice.
    AdjustSelected();
    connect(m_all, &QRadioButton::toggled, this, &AdjustBox::TargetChanged);
    auto* targets = new QHBoxLayout;
    targets->addWidget(m_all);
    targets->addWidget(m_selected);
    targets->addStretch();
    auto* grid = new QGridLayout(this);
    grid->addLayout(targets, 0, 0, 1, 2);
    grid->addWidget(m_registration = MakeRegistration(), 1, 0);
    grid->addWidget(m_contrast = MakeContrast(), 1, 1);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

QGroupBox* AdjustBox::MakeRegistration()
{
    const struct {
        const char *name, *icon;
        // Up is positive y here. The step serves both as the change of the offset and as the
        // button's place in the cross.
        QPoint step; // none: back to zero
    } buttons[] = {{"Up", "arrow-up", {0, 1}},
                   {"Left", "arrow-left", {-1, 0}},
                   {"0,0", nullptr, {}},
                   {"Right", "arrow-right", {1, 0}},
                   {"Down", "arrow-down", {0, -1}}};
    auto* cross = new QGridLayout;
    cross->setSpacing(2);
    for (const auto& row : buttons) {
        auto* button = new QToolButton;
        button->setObjectName(QLatin1String(row.name));
        button->setText(QLatin1String(row.name));
        button->setMinimumSize(QSize(2, 2) * fontMetrics().height());
        // Only the arrows repeat while they are held; going back to zero a second time would
        // change nothing.
        if (row.icon) {
            button->setMaximumSize(button->minimumSize());
            button->setIcon(ProgramIcon(row.icon));
            button->setAutoRepeat(true);
            button->setAutoRepeatInterval(RepeatInterval());
        }
        // The step is copied into the lambda, because the table of buttons is gone when a click
        // arrives. The levels are passed on unchanged.
        connect(button, &QToolButton::clicked, this, [this, step = row.step] {
            emit Changed({m_shown.levels, step.isNull() ? QPoint() : m_shown.offset + step});
        });
        // The centre is row 1, column 1. Up with (0, 1) lands in row 0, column 1, and Left with
        // (-1, 0) in row 1, column 0.
        cross->addWidget(button, 1 - row.step.y(), 1 + row.step.x());
    }
    auto* numbers = new QHBoxLayout;
    numbers->addWidget(m_x = MakeReadout(u"X:-000"_s));
    numbers->addWidget(m_y = MakeReadout(u"Y:-000"_s));
    auto* box = new QGroupBox(u"Registration"_s);
    box->setLayoutDirection(Qt::LeftToRight); // in all languages: the buttons lie as the image moves
    auto* grid = new QGridLayout(box);
    grid->addLayout(cross, 0, 0, Qt::AlignCenter);
    grid->addLayout(numbers, 1, 0);
    return box;
}

QGroupBox* AdjustBox::MakeContrast()
{
    const struct {
        const char *letter, *name;
        // A pointer to the member lets one loop build all three sliders, and lets Show read the
        // matching level later.
        int CompositeLevels::*value;
    } rows[] = {{"B", "Brightness", &CompositeLevels::brightness},
                {"C", "Contrast", &CompositeLevels::contrast},
                {"G", "Gamma", &CompositeLevels::gamma}};
    auto* box = new QGroupBox(u"Contrast"_s);
    auto* grid = new QGridLayout(box);
    for (int column = 0; const auto& row : rows) {
        const Level level{row.value, new QSlider(Qt::Vertical), MakeReadout(u"100"_s)};
        level.slider->setObjectName(QLatin1String(row.name));
        level.slider->setToolTip(QLatin1String(row.name));
        level.slider->setRange(0, 100);
        level.slider->setMinimumHeight(6 * fontMetrics().height());
        // Runs for changes by the user only, since Show blocks the signals of the slider. The copy
        // of m_shown keeps the offset and the other two levels.
        connect(level.slider, &QSlider::valueChanged, this, [this, level](int value) {
            CompositeAdjustment changed = m_shown;
            changed.levels.*level.value = value;
            emit Changed(changed);
        });
        grid->addWidget(new QLabel(QLatin1String(row.letter)), 0, column, Qt::AlignHCenter);
        grid->addWidget(level.slider, 1, column, Qt::AlignHCenter);
        grid->addWidget(level.number, 2, column++);
        m_levels.push_back(level);
    }
    auto* buttons = new QVBoxLayout;
    m_bestFit = AddButton(*buttons, "bestFit", u"&Best Fit"_s, [this] { emit BestFitRequested(); });
    // Empty braces give the default levels; the offset stays.
    AddButton(*buttons, "resetLevels", u"&Reset"_s, [this] { emit Changed({{}, m_shown.offset}); });
    buttons->addStretch();
    // The sliders take columns 0 to 2, so the buttons go into column 3, beside them.
    grid->addLayout(buttons, 1, int(m_levels.size()));
    return box;
}

bool AdjustBox::AdjustsAll() const
{
    return m_all->isChecked();
}

void AdjustBox::AdjustSelected()
{
    m_selected->setChecked(true);
}

void AdjustBox::Show(const CompositeAdjustment* adjustment, bool canFit)
{
    // Without an adjustment the sliders go to the defaults, while the readouts turn empty and both
    // groups are disabled.
    m_shown = adjustment ? *adjustment : CompositeAdjustment();
    m_registration->setEnabled(adjustment);
    m_contrast->setEnabled(adjustment);
    m_bestFit->setEnabled(canFit);
    // A width of 3 pads on the left, so 5 and -12 take the same number of characters.
    const auto text = [adjustment](int value, int width) { return adjustment ? u"%1"_s.arg(value, width) : QString(); };
    m_x->setText(u"X:"_s + text(m_shown.offset.x(), 3));
    m_y->setText(u"Y:"_s + text(m_shown.offset.y(), 3));
    for (const Level& level : m_levels) {
        // Otherwise setValue would emit Changed and send the owner the adjustment that it has just
        // passed in.
        const QSignalBlocker blocker(level.slider);
        level.slider->setValue(m_shown.levels.*level.value);
        level.number->setText(text(m_shown.levels.*level.value, 0));
    }
}
