/*
 * Lets the user edit the four clipping fractions of Auto Level and Auto Contrast, which the
 * profile stores as whole ten-thousandths. An edit field is tied to its setting by two
 * connections: a change in the field enables OK, and accepting the dialog writes the value back.
 * Cancel therefore leaves the profile as it was.
 */
#include "process/adjust/launchers.h"

#include "platform/glossan/glossan.h"
#include "view/settings.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

constexpr double kParts = 10000; // the settings count ten-thousandths

class CAutoClippingDlg : public QDialog {
public:
    CAutoClippingDlg(QWidget* parent, Profile& profile)
        : QDialog(parent), m_profile(profile), m_buttons(MakeOkCancel(this))
    {
        setWindowTitle(u"Auto Range"_s);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(new QLabel(u"The fraction of all pixels that is clipped to black and to white:"_s));
        auto* groups = new QHBoxLayout;
        layout->addLayout(groups);
        groups->addWidget(MakeGroup(u"Auto Level"_s, ViewSettings::kLowLevel, ViewSettings::kHighLevel));
        groups->addWidget(MakeGroup(u"Auto Contrast"_s, ViewSettings::kLowContrast, ViewSettings::kHighContrast));
        layout->addWidget(m_buttons);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        // OK stays off until a field is edited. This comes after the fields have been filled, so
        // their first values can't leave it on.
        m_buttons->button(QDialogButtonBox::Ok)->setEnabled(false);
        glossan_dialog(this, "IDD_AUTOSETUP");
    }

private:
    QGroupBox* MakeGroup(const QString& title, const IntSetting& low, const IntSetting& high)
    {
        auto* group = new QGroupBox(title);
        auto* form = new QFormLayout(group);
        form->addRow(u"Black:"_s, MakeEdit(low));
        form->addRow(u"White:"_s, MakeEdit(high));
        return group;
    }

    CNumEdit* MakeEdit(const IntSetting& setting)
    {
        // The upper limit comes from the setting: a maximum of 500 would allow up to 0.0500.
        auto* edit = new CNumEdit(0.0, setting.max / kParts, 4, CNumEdit::Policy::Refuse);
        edit->setObjectName(QLatin1String(setting.name));
        edit->SetDelta(1 / kParts);
        edit->SetValue(m_profile.Get(setting) / kParts);
        for (const auto edited : {&CNumEdit::TextEdited, &CNumEdit::Stepped})
            connect(edit, edited, this, [this] { m_buttons->button(QDialogButtonBox::Ok)->setEnabled(true); });
        // The setting is captured by reference and read when the dialog closes, so it must outlive
        // the dialog; never pass a temporary. Rounding matters, since a product a hair below 123
        // would otherwise be cut to 122.
        connect(this, &QDialog::accepted, this,
                [this, edit, &setting] { m_profile.Set(setting, qRound(edit->GetValue() * kParts)); });
        return edit;
    }

    Profile& m_profile;
    QDialogButtonBox* m_buttons;
};

} // namespace

void RunAutoClippingDialog(QWidget* parent, Profile& profile)
{
    CAutoClippingDlg(parent, profile).exec();
}
