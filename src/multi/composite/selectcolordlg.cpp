/*
 * Lets the user pick a colour in three ways that all end in SetColor, which stores it and brings
 * the slider, the dye list and the readout into line. The constructor sorts the dyes, builds the
 * controls from them and then sets the initial colour. Choice returns the stored colour with the
 * name that the dye list shows. The variant for channels adds a background box that switches the
 * choosers off.
 */
#include "multi/composite/selectcolordlg.h"

#include "multi/composite/huecontrols.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {

constexpr char kSelectColorDialog[] = "IDD_DIALOG_SELECT_COLOR";

constexpr struct {
    const char* name;
    // The button shows the first colour but hands over the second. They differ for Red, where a
    // click gives 0xffff0300, and for Magenta, where it gives 0xffff00ef.
    QRgb shown, chosen;
} kCommonColors[] = {
    {"Red", 0xffff0000, 0xffff0300},    {"Green", 0xff00ff00, 0xff00ff00}, {"Blue", 0xff0000ff, 0xff0000ff},
    {"Yellow", 0xffffff00, 0xffffff00}, {"Cyan", 0xff00ffff, 0xff00ffff},  {"Magenta", 0xffff00ff, 0xffff00ef},
    {"White", 0xffffffff, 0xffffffff},
};

int IndexOfDye(const std::vector<DyeRecord>& dyes, const std::function<bool(const DyeRecord&)>& matches)
{
    const auto found = std::ranges::find_if(dyes, matches);
    return found == dyes.end() ? -1 : int(found - dyes.begin());
}

} // namespace

CDialogSelectColor::CDialogSelectColor(QWidget* parent, const DyeFiles& files, const DyeChoice& initial)
    : QDialog(parent), m_selected(new ColorReadout)
{
    const DyeTable table = ReadDyeTableOrNone(files);
    // Both parts of the table are offered. They are sorted before MakeChoosers fills the combo
    // box, as an index there must mean the same dye in m_dyes.
    m_dyes = table.dyes;
    m_dyes.insert(m_dyes.end(), table.outOfRange.begin(), table.outOfRange.end());
    SortByName(m_dyes);

    setWindowTitle(u"Select Color"_s);
    m_choosers = MakeChoosers();
    auto* current = new ColorReadout;
    current->SetColor(initial.color);
    for (ColorReadout* readout : {m_selected, current})
        readout->Button()->setEnabled(false);
    auto* readouts = new QFormLayout;
    readouts->addRow(u"Selected:"_s, m_selected);
    readouts->addRow(u"Current:"_s, current);
    auto* column = new QVBoxLayout(this);
    column->addWidget(m_choosers);
    column->addSpacing(fontMetrics().height() / 2);
    column->addLayout(readouts);
    column->addWidget(MakeOkCancel(this));
    glossan_dialog(this, kSelectColorDialog);

    // Dyes can share a colour, so the name must match too, whatever its case. If none does, the
    // index is -1 and SetColor takes the first dye of that colour.
    SetColor(initial.color, Source::Other, IndexOfDye(m_dyes, [&](const DyeRecord& dye) {
                 return dye.color == initial.color && dye.name.compare(initial.name, Qt::CaseInsensitive) == 0;
             }));
    m_dye->setFocus();
}

QWidget* CDialogSelectColor::MakeChoosers()
{
    auto* choosers = new QWidget;
    auto* column = new QVBoxLayout(choosers);
    column->setContentsMargins({});
    m_slider = AddHueSlider(*column);
    connect(m_slider, &QSlider::valueChanged, this,
            [this](int hue) { SetColor(CGradient::GetColors()[size_t(hue)], Source::Slider); });

    auto* common = new QHBoxLayout;
    for (const auto& color : kCommonColors) {
        auto* button = new CExtraColorButton(color.shown);
        button->setObjectName(QLatin1String(color.name));
        button->setToolTip(QLatin1String(color.name));
        connect(button, &QPushButton::clicked, this,
                [this, chosen = color.chosen] { SetColor(chosen, Source::Other); });
        common->addWidget(button);
    }
    column->addLayout(common);

    m_dyeColor = new CExtraColorButton;
    m_dyeColor->setEnabled(false);
    m_dye = new QComboBox;
    for (const DyeRecord& dye : m_dyes)
        m_dye->addItem(dye.name);
    // Connected once the list is filled, because a combo box selects its first entry as soon as it
    // gets one, which would already call SetColor.
    connect(m_dye, &QComboBox::currentIndexChanged, this,
            [this](int dye) { SetColor(m_dyes[size_t(dye)].color, Source::Other, dye); });
    auto* label = new QLabel(u"&Dye:"_s);
    label->setBuddy(m_dye);
    auto* dyes = new QHBoxLayout;
    dyes->addWidget(label);
    dyes->addWidget(m_dye, 1);
    dyes->addWidget(m_dyeColor);
    column->addLayout(dyes);
    return choosers;
}

void CDialogSelectColor::SetColor(QRgb color, Source source, int dye)
{
    // Without the blockers, setting the slider or the list here would call SetColor again, and the
    // slider's gradient colour would replace the one just chosen.
    const QSignalBlocker sliderBlocker(m_slider), dyeBlocker(m_dye);
    m_color = color;
    if (dye < 0) dye = IndexOfDye(m_dyes, [color](const DyeRecord& other) { return other.color == color; });
    // A slider that the user drags is left alone, since the nearest index could be another one and
    // make it jump.
    if (source != Source::Slider) m_slider->setValue(NearestGradientIndex(color));
    m_dye->setCurrentIndex(dye);
    m_dyeColor->SetColor(dye < 0 ? QColor() : QColor(color));
    m_selected->SetColor(color);
}

DyeChoice CDialogSelectColor::Choice() const
{
    return {m_color, m_dye->currentText()};
}

std::optional<DyeChoice> SelectDyeColor(QWidget* parent, const DyeFiles& files, const DyeChoice& initial)
{
    CDialogSelectColor dialog(parent, files, initial);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.Choice()) : std::nullopt;
}

CDialogAddImage::CDialogAddImage(QWidget* parent, const DyeFiles& files, const DyeChoice& initial, bool background,
                                 bool backgroundAllowed)
    : CDialogSelectColor(parent, files, initial),
      m_background(new QCheckBox(glossan_dlgtext(kSelectColorDialog, u"&Background"_s)))
{
    static_cast<QBoxLayout*>(layout())->insertWidget(1, m_background);
    // Connected before setChecked, so that a box that starts checked disables the choosers. A new
    // box is unchecked, so otherwise no signal comes and they stay enabled.
    connect(m_background, &QCheckBox::toggled, this, [this](bool checked) { EnableChoosing(!checked); });
    m_background->setChecked(background);
    m_background->setEnabled(backgroundAllowed);
}

bool CDialogAddImage::IsBackground() const
{
    return m_background->isChecked();
}
