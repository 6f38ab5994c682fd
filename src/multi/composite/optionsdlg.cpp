/*
 * One table supplies the live composite's switches to both the dialog's check boxes and IsOn. Both
 * go through SettingOf, so a box and the code that asks for its option share one setting.
 */
#include "multi/composite/optionsdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QBoxLayout>
#include <QDialogButtonBox>

using namespace Qt::StringLiterals;

namespace {

// The name identifies the setting in the profile, while the text is just the label of its check
// box.
struct OptionRow {
    CompositeOption option;
    const char* name;
    const char* text;
};
constexpr OptionRow kOptions[] = {
    {CompositeOption::Skip, "skip", "&Skip disabled entries when adding images"},
    {CompositeOption::Export, "export", "Automatically &export images when adding images"},
    {CompositeOption::Close, "close", "Automatically &close image after \"Quick Save\""},
    {CompositeOption::Focus, "focus", "Always keep the video window as the &focused window"},
};

// The search result is used without a test for the end, so an option added to CompositeOption
// needs a row in kOptions too.
BoolSetting SettingOf(const Services& services, CompositeOption option)
{
    return {"ColorComposite", std::ranges::find(kOptions, option, &OptionRow::option)->name,
            services.edition.branding.company == "Sabrel"_L1};
}

} // namespace

bool IsOn(const Services& services, CompositeOption option)
{
    return services.profile.Get(SettingOf(services, option));
}

CDialogCompositeOption::CDialogCompositeOption(QWidget* parent, Services& services) : QDialog(parent)
{
    setWindowTitle(u"Options"_s);
    auto* settings = new SettingControls(services.profile, this);
    auto* column = new QVBoxLayout(this);
    for (const OptionRow& row : kOptions)
        column->addWidget(settings->MakeCheck(QLatin1String(row.text), SettingOf(services, row.option)));
    column->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_COMPOSITE_OPTION");
}
