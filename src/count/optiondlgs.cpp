/*
 * Implements the options of one category and the settings shared by all. The first dialog moves
 * values between its copy of the category and the controls with RefreshControls and ReadControls,
 * and its caller fetches the copy after OK. The second writes straight into the settings of
 * Counting, but not before OK. Limits are held as text with a point as separator and are converted
 * only on their way to and from the line edits.
 */
#include "count/optiondlgs.h"

#include "base/text.h"
#include "count/counting.h"
#include "count/countpreset.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>

using namespace Qt::StringLiterals;

namespace {

CColorButton* MakeColorButton(QRgb automatic)
{
    auto* button = new CColorButton;
    button->SetAutomatic(automatic);
    return button;
}

// A colour equal to the automatic one is shown as no choice at all. ReadControls turns that back
// into the same default, so the round trip keeps the value.
void ShowColor(CColorButton& button, QRgb color, QRgb automatic)
{
    button.SetColor(color == automatic ? std::nullopt : std::optional<QColor>(color));
}

// The keys must stand in the order of the enum behind the choice, because callers pass the enum
// value as the index and cast the index back.
QComboBox* MakeChoice(const char* name, std::initializer_list<const char*> keys, int current)
{
    auto* combo = new QComboBox;
    combo->setObjectName(QLatin1String(name));
    combo->addItems(TextsOf(keys));
    combo->setCurrentIndex(current);
    return combo;
}

} // namespace

// ---- Options

CCountOptionDlg::CCountOptionDlg(QWidget* parent, const Counting& counting, CountCategory category)
    : QDialog(parent), m_profile(counting.services.profile), m_category(std::move(category)),
      m_color(MakeColorButton(kDefaultCategoryColor)), m_labelColor(MakeColorButton(kDefaultLabelColor))
{
    setWindowTitle(u"Count Options"_s);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    // AddLimits connects to m_ok and casts layout() to a form layout, so the button and the form
    // must both exist before it is called.
    m_ok = buttons->button(QDialogButtonBox::Ok);
    auto* form = new QFormLayout(this);
    form->addRow(u"Co&lor:"_s, m_color);
    form->addRow(u"La&bel color:"_s, m_labelColor);
    const QString pixel = counting.calibration.Units().units[0].name;
    m_area = AddLimits("ids_sheet4", pixel);
    m_perimeter = AddLimits("ids_perimeter", pixel);

    // Takes only the colour and the filter, so the category keeps its name and its method
    // parameters when a preset is applied.
    const auto apply = [this](const QByteArray& data) {
        const CountCategory preset = ReadPreset<CountOptionsSave>(data).category;
        m_category.color = preset.color;
        m_category.filter = preset.filter;
        RefreshControls();
        // Refreshing the controls enables OK only if one of them changes. A preset equal to what
        // is already shown can be accepted as well.
        m_ok->setEnabled(true);
    };
    // The function that serializes the preset works on m_category, so the controls have to be read
    // into it first. An invalid limit throws from here.
    const auto readFirst = [this] {
        ReadControls();
        return QString();
    };
    auto* last = new QHBoxLayout;
    last->addWidget(
        new CCountPreset(kOptionPresets, m_profile,
                         {[this] { return CountOptionsSave{m_category}.ToJson().Dump(); }, apply, readFirst}));
    last->addWidget(buttons);
    form->addRow(last);
    glossan_dialog(this, "IDD_COUNT_OPTION");

    for (CColorButton* button : {m_color, m_labelColor})
        connect(button, &CColorButton::Changed, m_ok, [this] { m_ok->setEnabled(true); });
    // Filling the controls can emit the same signals as typing does and so enable OK. It is
    // therefore disabled only afterwards, and stays so until something is changed.
    RefreshControls();
    m_ok->setEnabled(false);
}

CCountOptionDlg::LimitFields CCountOptionDlg::AddLimits(const char* title, const QString& unit)
{
    const LimitFields fields{new QGroupBox(u"%1 (%2)"_s.arg(glossan_string(title), unit)), new QLineEdit,
                             new QLineEdit};
    fields.group->setCheckable(true);
    auto* form = new QFormLayout(fields.group);
    form->addRow(u"Minimum:"_s, fields.minimum);
    form->addRow(u"Maximum:"_s, fields.maximum);
    static_cast<QFormLayout*>(layout())->addRow(fields.group);
    const auto enableOk = [this] { m_ok->setEnabled(true); };
    connect(fields.group, &QGroupBox::toggled, m_ok, enableOk);
    connect(fields.minimum, &QLineEdit::textChanged, m_ok, enableOk);
    connect(fields.maximum, &QLineEdit::textChanged, m_ok, enableOk);
    return fields;
}

// With a comma as the decimal separator, a stored "12.5" is shown as "12,5".
void CCountOptionDlg::LimitFields::Show(const CountLimits& limits) const
{
    group->setChecked(limits.enable);
    minimum->setText(QString(limits.minimum).replace(u'.', DecimalSeparator()));
    maximum->setText(QString(limits.maximum).replace(u'.', DecimalSeparator()));
}

CountLimits CCountOptionDlg::LimitFields::Read() const
{
    // The failing field gets the focus and has its text selected, so typing replaces the bad entry
    // at once.
    const auto read = [](QLineEdit* edit) {
        if (const auto text = CountLimits::Normalized(edit->text())) return *text;
        edit->setFocus();
        edit->selectAll();
        throw Failure("ids_inputv");
    };
    // Unchecking the group drops what was typed, and the text isn't even checked. Otherwise the
    // minimum is read before the maximum, as braces fix the order, so the minimum is reported
    // first if both are invalid.
    return group->isChecked() ? CountLimits{true, read(minimum), read(maximum)} : CountLimits();
}

void CCountOptionDlg::RefreshControls()
{
    ShowColor(*m_color, m_category.color, kDefaultCategoryColor);
    ShowColor(*m_labelColor, m_category.filter.labelcolor, kDefaultLabelColor);
    m_area.Show(m_category.filter.area);
    m_perimeter.Show(m_category.filter.perimeter);
}

void CCountOptionDlg::ReadControls()
{
    m_category.filter.area = m_area.Read();
    m_category.filter.perimeter = m_perimeter.Read();
    // No colour means the automatic one, which is stored as its actual value.
    m_category.filter.labelcolor = m_labelColor->Color().value_or(kDefaultLabelColor).rgb();
    m_category.color = m_color->Color().value_or(kDefaultCategoryColor).rgb();
}

void CCountOptionDlg::accept()
{
    // If a limit is invalid the dialog stays open, and nothing is remembered for new categories.
    if (!Guarded([this] { ReadControls(); })) return;
    RememberForNewCategories(m_profile, m_category);
    QDialog::accept();
}

// ---- Global settings

CCountGlobalDlg::CCountGlobalDlg(QWidget* parent, Counting& counting)
    : QDialog(parent), m_counting(counting), m_fillHoles(new QCheckBox(u"&Fill holes"_s)),
      m_cleanBorders(new QCheckBox(u"Clean &borders"_s))
{
    const CountGlobalSettings& settings = counting.settings;
    // Each choice relies on its entries following the values of its enum; accept() casts the index
    // straight back.
    m_scene = MakeChoice("scene", {"ids_grc", "ids_pta", "ids_phc"}, int(settings.segmentation.scene));
    m_outline = MakeChoice("os", {"ids_objcountosoutline", "ids_objcountosfilled", "ids_none"},
                           int(settings.segmentation.outline));
    m_label = MakeChoice("label", {"ids_xor", "ids_labelcolored", "ids_labelselected"}, int(settings.label));
    m_labelType = MakeChoice("labeltype", {"ids_labelnumber", "ids_sheet4", "ids_perimeter"}, int(settings.labeltype));
    m_fillHoles->setChecked(settings.segmentation.fillHoles);
    m_cleanBorders->setChecked(settings.segmentation.cleanBorders);

    setWindowTitle(u"Settings"_s);
    auto* form = new QFormLayout(this);
    form->addRow(u"&Scenario:"_s, m_scene);
    form->addRow(u"O&utline Style:"_s, m_outline);
    form->addRow(m_fillHoles);
    form->addRow(m_cleanBorders);
    auto* labels = new QGroupBox(u"Label"_s);
    auto* labelForm = new QFormLayout(labels);
    labelForm->addRow(u"&Method:"_s, m_label);
    labelForm->addRow(u"&Type:"_s, m_labelType);
    form->addRow(labels);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_COUNT_OPTION");

    // Labels and borders don't apply to phases, so their controls are disabled there but keep what
    // they show.
    const auto followScene = [this, labels] {
        labels->setEnabled(CountsObjects());
        m_cleanBorders->setEnabled(CountsObjects());
    };
    connect(m_scene, &QComboBox::currentIndexChanged, this, followScene);
    // The signal comes only when the scene changes, so the state for the first scene has to be set
    // by hand.
    followScene();
}

bool CCountGlobalDlg::CountsObjects() const
{
    return CountScene(m_scene->currentIndex()) != CountScene::Phases;
}

void CCountGlobalDlg::accept()
{
    CountGlobalSettings& settings = m_counting.settings;
    settings.segmentation.scene = CountScene(m_scene->currentIndex());
    settings.segmentation.outline = OutlineStyle(m_outline->currentIndex());
    settings.segmentation.fillHoles = m_fillHoles->isChecked();
    // For phases the disabled controls are left out, so the border and label settings stay as they
    // were for the next time objects are counted.
    if (CountsObjects()) {
        settings.segmentation.cleanBorders = m_cleanBorders->isChecked();
        settings.label = LabelMethod(m_label->currentIndex());
        settings.labeltype = LabelType(m_labelType->currentIndex());
    }
    // Written after the fields above are set, so the profile gets the new values.
    settings.Write(m_counting.services.profile);
    QDialog::accept();
}
