#include "harduse/tour.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFontDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QToolButton>
#include <QWindow>
#include <private/qguiapplication_p.h>
#include <qpa/qplatformtheme.h>

using namespace Qt::StringLiterals;

namespace {

// On GTK's desktops, Qt uses Return as it does Space: it presses buttons, opens lists and ticks boxes.
class GtkKeys : public QPlatformTheme {
public:
    ~GtkKeys() override { QGuiApplicationPrivate::platform_theme = m_before; }
    QVariant themeHint(ThemeHint hint) const override
    {
        if (hint != ButtonPressKeys) return m_before->themeHint(hint);
        return QVariant::fromValue(QList<Qt::Key>{Qt::Key_Space, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Select});
    }

private:
    QPlatformTheme* const m_before = std::exchange(QGuiApplicationPrivate::platform_theme, this);
};

// Takes Return in place of the dialog, which would press its marked button.
class ReturnCatcher : public QObject {
public:
    explicit ReturnCatcher(QDialog& dialog) { dialog.installEventFilter(this); }
    bool Caught() { return std::exchange(m_count, 0) == 1; }
    bool eventFilter(QObject*, QEvent* event) override
    {
        const bool isReturn =
            event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Return;
        m_count += isReturn;
        return isReturn;
    }

private:
    int m_count = 0;
};

const QPushButton* MarkedButton(const QDialog& dialog)
{
    for (const QPushButton* button : dialog.findChildren<QPushButton*>())
        if (button->isDefault() && button->isVisible()) return button;
    return nullptr;
}

bool ClosesDialog(QPushButton& button)
{
    const auto* box = qobject_cast<QDialogButtonBox*>(button.parent());
    const auto role = box ? box->buttonRole(&button) : QDialogButtonBox::ActionRole;
    return role == QDialogButtonBox::AcceptRole || role == QDialogButtonBox::RejectRole || button.isDefault();
}

// What Qt or GTK makes is right as it is.
bool IsOurs(const QDialog& dialog)
{
    return !qobject_cast<const QFileDialog*>(&dialog) && !qobject_cast<const QFontDialog*>(&dialog) &&
           !qobject_cast<const QMessageBox*>(&dialog);
}

// Uses the keys in a dialog as everyone does, without looking. Each control is tried once.
class BlindTypist {
public:
    void Use(QDialog& dialog)
    {
        QCoreApplication::processEvents(); // it gets the keys
        if (!IsOurs(dialog) || !dialog.isVisible()) return;
        SCOPED_TRACE(dialog.windowTitle().toStdString());
        const QPointer first = dialog.focusWidget();
        if (first && IsNew(*first)) ExpectReadyToType(dialog, *first);
        for (QWidget* control : dialog.findChildren<QWidget*>()) {
            if (control->visibleRegion().isEmpty() || !control->isEnabled() || control->focusPolicy() == Qt::NoFocus)
                continue;
            const bool isInMessage = control->window() != &dialog; // that has come up over it
            if (control->focusProxy() || isInMessage || !IsNew(*control)) continue;
            SCOPED_TRACE(control->metaObject()->className() + (' ' + control->accessibleName().toStdString()) +
                         control->property("text").toString().toStdString());
            if (auto* button = qobject_cast<QPushButton*>(control); button && !ClosesDialog(*button))
                ExpectSameReturnAfterClick(dialog, *button);
            else if (!qobject_cast<QPushButton*>(control) && !qobject_cast<QToolButton*>(control))
                ExpectReturnForDialog(dialog, *control);
            if (first) first->setFocus();
        }
    }

private:
    static bool IsNew(QWidget& control)
    {
        const bool isNew = !control.property("tried").toBool();
        control.setProperty("tried", true);
        return isNew;
    }

    // What is typed first replaces a number, and Return at once means the marked button.
    static void ExpectReadyToType(const QDialog& dialog, const QWidget& field)
    {
        const QPushButton* marked = MarkedButton(dialog);
        EXPECT_TRUE(!qobject_cast<const QPushButton*>(&field) || !marked || marked == &field);
        EXPECT_TRUE(!qobject_cast<const QToolButton*>(&field) || !marked || !marked->isEnabled());
        const auto* line = qobject_cast<const QLineEdit*>(&field);
        if (!line) line = field.findChild<QLineEdit*>();
        bool isNumber = false;
        if (line) QLocale().toDouble(line->text(), &isNumber);
        EXPECT_TRUE(!isNumber || line->selectedText() == line->text());
    }

    static void ExpectReturnForDialog(QDialog& dialog, QWidget& control)
    {
        ReturnCatcher dialogs(dialog);
        control.setFocus();
        QTest::keyClick(&control, Qt::Key_Return);
        EXPECT_TRUE(dialogs.Caught());
        if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    }

    // Many become grey by the click.
    static void ExpectSameReturnAfterClick(QDialog& dialog, QPushButton& button)
    {
        const QPushButton* marked = MarkedButton(dialog);
        QWindow* window = dialog.windowHandle();
        QTest::mousePress(window, Qt::LeftButton, {}, button.mapTo(&dialog, button.rect().center()));
        EXPECT_FALSE(button.hasFocus());
        for (const bool byKeys : {false, true}) {
            if (byKeys) button.setFocus(Qt::TabFocusReason);
            button.setEnabled(false);
            if (marked) { // while a button has the keys, newer Qt marks none
                EXPECT_EQ(MarkedButton(dialog), marked);
            }
            button.setEnabled(true);
        }
        QTest::mouseRelease(window, Qt::LeftButton, {}, {-1, -1});
        if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    }
};

class EveryDialog : public testing::TestWithParam<std::tuple<bool, const char*>> {};

} // namespace

TEST_P(EveryDialog, CanBeTypedInBlindly)
{
    const auto [astronomy, front] = GetParam();
    const InFront& shown = *std::ranges::find(kFronts, std::string_view(front), &InFront::name);
    const GtkKeys keys;
    Workplace place(astronomy, shown.with);
    BlindTypist typist;
    TourWindows(place, shown, [&](QWidget& window) {
        if (auto* dialog = qobject_cast<QDialog*>(&window)) typist.Use(*dialog);
    });
}

const auto kNameOfTour = [](const auto& row) {
    return std::string(std::get<0>(row.param) ? "Astronomy" : "Microscope") + std::get<1>(row.param);
};
INSTANTIATE_TEST_SUITE_P(, EveryDialog, testing::Combine(testing::Bool(), testing::Values("Image", "Camera")),
                         kNameOfTour);
INSTANTIATE_TEST_SUITE_P(MicroscopeOnly, EveryDialog,
                         testing::Combine(testing::Values(false), testing::Values("Records")), kNameOfTour);
