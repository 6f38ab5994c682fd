// Turning by any angle, and resizing.
#include "process/adjust/launchers.h"

#include "base/profile.h"
#include "base/text.h"
#include "image/resample.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "platform/sebrinox/resize.h"
#include "process/imagemenu.h"
#include "process/preview.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"
#include "widgets/settingcontrols.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// Its value is an index into the dialog's list and is later cast to Interpolation, so list and
// enum must have the same order.
constexpr IntSetting kQuality{"pddll/Rotate", "Quality", 0, 0, 1};
constexpr IntSetting kMethod{"pddll/ImageScale", "Method", 0, 0, 4}; // 0: automatic

// Asks for an angle, a direction and a quality. The angle is read as typed and the direction apart
// from it; RunRotateDialog joins the two into a signed angle. The quality goes through the
// profile, so it has no accessor here.
class CRotateDlg : public QDialog {
public:
    CRotateDlg(QWidget* parent, Profile& profile)
        : QDialog(parent), m_angle(MakeRealNumberEdit(u"0"_s)), m_clockwise(new QRadioButton(u"CW"_s))
    {
        setWindowTitle(u"Image Rotate"_s);
        m_angle->setObjectName(u"angle"_s);
        m_angle->SetSuffix(glossan_string("ids_anglesym1"));
        m_angle->setMinimumWidth(fontMetrics().averageCharWidth() * 28);
        m_clockwise->setChecked(true);
        m_clockwise->setObjectName(u"cw"_s);
        auto* counterclockwise = new QRadioButton(u"CCW"_s);
        counterclockwise->setObjectName(u"ccw"_s);
        QDialogButtonBox* buttons = MakeOkCancel(this);
        QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
        // OK waits for a click on a direction, even though clockwise is already checked.
        ok->setEnabled(false);
        auto* directions = new QHBoxLayout;
        for (QRadioButton* button : {m_clockwise, counterclockwise}) {
            directions->addWidget(button);
            // The signal carries the checked state, which is true after a click on a radio button,
            // so either one turns OK on.
            connect(button, &QRadioButton::clicked, ok, &QWidget::setEnabled);
        }

        auto* form = new QFormLayout(this);
        form->addRow(u"&Angle:"_s, m_angle);
        form->addRow(u"Click a direction:"_s, directions);
        auto* settings = new SettingControls(profile, this);
        form->addRow(u"&Quality:"_s, settings->MakeList(TextsOf({"ids_bilinear", "ids_bicubic"}), kQuality));
        form->addRow(buttons);
        form->setSizeConstraint(QLayout::SetFixedSize);
        glossan_dialog(this, "IDD_ROTATE");
    }

    double Angle() const { return m_angle->GetValue(); }
    bool IsClockwise() const { return m_clockwise->isChecked(); }

private:
    CNumEdit* m_angle;
    QRadioButton* m_clockwise;
};

// Asks for a new size in pixels and a resize method. While the proportions are constrained, an
// edit in one field rewrites the other from the initial size, and OK is enabled only while the
// fields differ from that size.
class CScaleDlg : public QDialog {
public:
    CScaleDlg(QWidget* parent, Profile& profile, QSize size)
        : QDialog(parent), m_initial(size), m_height(MakeEdit("height")), m_width(MakeEdit("width")),
          m_constrain(new QCheckBox(u"Constrain Proportions"_s)), m_buttons(MakeOkCancel(this))
    {
        setWindowTitle(u"Image Size"_s);
        m_constrain->setObjectName(u"constrain"_s);
        m_constrain->setChecked(true);
        auto* settings = new SettingControls(profile, this);
        // The position in this list is what kMethod stores: 0 is automatic, and 1 to 4 are cast to
        // ResizeMethod in RunImageSizeDialog. Keep the order in step with that enum.
        QComboBox* methods =
            settings->MakeList({u"%1 (%2)"_s.arg(glossan_string("ids_auto"), glossan_string("ids_default")),
                                glossan_string("ids_bilinear"), glossan_string("ids_bicubic"),
                                glossan_string("ids_interparea"), glossan_string("ids_interplanczos")},
                               kMethod);
        QPushButton* reset = m_buttons->addButton(u"Reset"_s, QDialogButtonBox::ResetRole);
        reset->setObjectName(u"reset"_s);
        // Keeps Enter in a field from triggering Reset.
        reset->setAutoDefault(false);

        auto* form = new QFormLayout(this);
        form->addRow(u"&Width:"_s, m_width);
        form->addRow(u"&Height:"_s, m_height);
        form->addRow(QString(), m_constrain);
        form->addRow(u"&Method:"_s, methods);
        form->addRow(m_buttons);
        form->setSizeConstraint(QLayout::SetFixedSize);
        // The height field is created before the width field, so the tab order has to be set by
        // hand to match the rows.
        setTabOrder(m_width, m_height);
        setTabOrder(m_height, m_constrain);
        setTabOrder(m_constrain, methods);
        glossan_dialog(this, "IDD_SCALE");

        // Checking the box again makes the width the leading value and recomputes the height from
        // it.
        connect(m_constrain, &QCheckBox::clicked, this, [this] { OnEdited(m_width); });
        connect(reset, &QPushButton::clicked, this, &CScaleDlg::Reset);
        Reset();
    }

    QSize Size() const { return {m_width->GetInt(), m_height->GetInt()}; }

private:
    CNumEdit* MakeEdit(const char* name)
    {
        auto* edit = new CNumEdit(1, 65534, CNumEdit::Policy::Refuse, this);
        edit->setObjectName(QLatin1String(name));
        // Five digits are enough for the largest size, 65534.
        edit->findChild<QLineEdit*>()->setMaxLength(5);
        edit->SetSuffix(glossan_dlgtext("IDD_SCALE", u"pixels"_s));
        edit->SetFailureKeys("ids_pdinvalidheight", "ids_pdinvalidheight");
        for (const auto edited : {&CNumEdit::TextEdited, &CNumEdit::Stepped})
            connect(edit, edited, this, [this, edit] { OnEdited(edit); });
        return edit;
    }

    void Reset()
    {
        m_width->SetText(QString::number(m_initial.width()));
        m_height->SetText(QString::number(m_initial.height()));
        m_buttons->button(QDialogButtonBox::Ok)->setEnabled(false);
        m_width->setFocus();
        m_width->selectAll();
    }

    void OnEdited(CNumEdit* edit)
    {
        // The shape is turned so that its width is always the edited side. For an image of 800 by
        // 600, a width of 400 gives 400 * 600 / 800 = 300, and a height of 300 gives 300 * 800 /
        // 600 = 400.
        const QSize shape = edit == m_width ? m_initial : m_initial.transposed();
        bool isNumber = false;
        // Five digits times a side of the image can exceed 32 bits, so the product is taken in 64.
        // The division rounds down: at 800 by 600, a width of 401 gives a height of 300.
        const qint64 length = edit->text().toUInt(&isNumber);
        if (isNumber && m_constrain->isChecked())
            (edit == m_width ? m_height : m_width)->SetText(QString::number(length * shape.height() / shape.width()));
        // Text that is no number reads as 0 here, which simply counts as a change from the initial
        // size.
        const QSize typed(m_width->text().toInt(), m_height->text().toInt());
        m_buttons->button(QDialogButtonBox::Ok)->setEnabled(typed != m_initial);
    }

    const QSize m_initial;
    CNumEdit *m_height, *m_width; // OK checks them in this order
    QCheckBox* m_constrain;
    QDialogButtonBox* m_buttons;
};

} // namespace

void RunRotateDialog(const Target& target)
{
    Profile& profile = target.shell.GetServices().profile;
    CRotateDlg dialog(target.shell.Window(), profile);
    if (dialog.exec() != QDialog::Accepted) return;
    // Counterclockwise becomes a negative angle, and whole turns drop out: 450 degrees
    // counterclockwise gives -90. The step's name below still shows the angle as it was typed.
    const auto angle = float(std::fmod(dialog.IsClockwise() ? dialog.Angle() : -dialog.Angle(), 360));
    const QString step = StepName(dialog.IsClockwise() ? "ids_pdrotatecw" : "ids_pdrotateccw",
                                  NumberToText(dialog.Angle(), 2) + glossan_string("ids_anglesym1"));
    // Angle and quality are captured by value, so the routine doesn't depend on the dialog. The
    // transform is worked out from the size before the turn.
    EditImage(
        target.shell, *target.view, step,
        [angle, quality = Interpolation(profile.Get(kQuality))](PackedDib image, Progress& progress) {
            // An empty image is how the routine reports that the turn did not succeed.
            return DibRotate(image, angle, quality, progress) ? image : PackedDib();
        },
        RotationTransform(target.view->Still()->Size(), angle));
}

void RunImageSizeDialog(const Target& target)
{
    Profile& profile = target.shell.GetServices().profile;
    const StillImage& still = *target.view->Still();
    CScaleDlg dialog(target.shell.Window(), profile, still.Size());
    if (dialog.exec() != QDialog::Accepted) return;

    const QSize size = dialog.Size();
    // The casts prevent an integer division, which would turn 400 / 800 into 0 instead of 0.5.
    const auto moved = QTransform::fromScale(double(size.width()) / still.Size().width(),
                                             double(size.height()) / still.Size().height());
    // Asks only if the still has a scale now and would have none after the resize. No is the
    // default answer, and it leaves the image alone.
    if (still.Scale() > 0 && still.ScaleAfter(moved, size) == 0 &&
        !AskYesNo(target.shell.Window(), glossan_string("ids_distortscale"), DefaultAnswer::No))
        return;
    // Automatic is named rather than cast, so its place in the enum need not be 0.
    const auto method = profile.Get(kMethod) == 0 ? ResizeMethod::Automatic : ResizeMethod(profile.Get(kMethod));
    EditImage(
        target.shell, *target.view, StepName("ids_pdimagescale", SizeText(size)),
        [size, method](PackedDib image, Progress& progress) {
            // As with the rotation, a failure comes back as an empty image.
            return DibResize(image, size, method, progress) ? image : PackedDib();
        },
        moved);
}
