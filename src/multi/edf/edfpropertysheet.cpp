/*
 * Builds the wizard pages that ask how a focus series is fused, and converts between the angle
 * slider's positions and angles. The four option pages share the sheet's EdfOptions and one
 * profile: they show what is stored, and their Store writes the choices to both. The method
 * decides the path, either over the gains to the alignment or straight to the reference image. The
 * gains page takes the method from the shared options, so the method page's Store must have run
 * before it is shown.
 */
#include "multi/edf/edfpropertysheet.h"

#include "base/text.h"
#include "multi/edf/settings.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>
#include <QSlider>

using namespace Qt::StringLiterals;
using namespace EdfSettings;

namespace {
// Number 0 is left for the page that chooses the images. The order matters: a page without its own
// nextId leads to the next higher number, as the gains do to the alignment.
enum PageId { kMethodPage = 1, kPyramidPage, kAlignPage, kFocusPage };
constexpr int kLastPosition = 201;

// A caption, a slider and its number, in a row of a grid.
struct SliderRow {
    // The label starts with the text of min because a later setValue to the position that the
    // slider already has emits no signal. The widgets get their parent through the grid's layout,
    // so the row itself may go out of scope.
    SliderRow(QGridLayout& grid, const QString& text, const char* name, int min, int max,
              std::function<QString(int)> format)
        : caption(new QLabel(text)), slider(new QSlider(Qt::Horizontal)), value(new QLabel(format(min)))
    {
        slider->setObjectName(name);
        slider->setRange(min, max);
        caption->setBuddy(slider);
        value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        // Room for the text of the last position, so that the column needn't widen while the
        // slider moves.
        value->setMinimumWidth(value->fontMetrics().horizontalAdvance(format(max) + u' '));
        // Label and format are captured by value, since the row may be gone when the slider moves.
        QObject::connect(slider, &QSlider::valueChanged, value,
                         [label = value, format](int position) { label->setText(format(position)); });
        // Read once before adding, as the first addWidget can already raise the count.
        const int row = grid.rowCount();
        grid.addWidget(caption, row, 0);
        grid.addWidget(slider, row, 1);
        grid.addWidget(value, row, 2);
    }
    void SetEnabled(bool enabled) const
    {
        // The list names its type because the three pointers have different ones.
        for (QWidget* widget : std::initializer_list<QWidget*>{caption, slider, value})
            widget->setEnabled(enabled);
    }

    QLabel* caption;
    QSlider* slider;
    QLabel* value;
};

class EdfPage : public SettingsPage {
protected:
    EdfPage(Profile& profile, EdfOptions& options, const char* title, const char* description)
        : m_profile(profile), m_options(options), m_layout(new QVBoxLayout(this))
    {
        setTitle(glossan_string(title));
        auto* text = new QLabel(glossan_string(description));
        text->setWordWrap(true);
        m_layout->addWidget(text);
        m_layout->addSpacing(fontMetrics().height() / 2);
    }
    QGridLayout& AddGrid()
    {
        auto* grid = new QGridLayout;
        m_layout->addLayout(grid);
        return *grid;
    }

    Profile& m_profile;
    // The sheet's own options, so a choice stored by one page is seen by the others.
    EdfOptions& m_options;
    QVBoxLayout* m_layout;
};

class CEDFSelectPage : public ChooserPage {
public:
    explicit CEDFSelectPage(QList<ChosenImage> candidates)
        : ChooserPage("ids_edfself", "IDD_EDF_SELECT",
                      new ImageChooser(std::move(candidates), {u"Open:"_s, u"Selected:"_s, u"Add all"_s, u"Delete"_s},
                                       ImageChooser::Sizes::Same))
    {
    }
};

class CEdfMethodPage : public EdfPage {
public:
    CEdfMethodPage(Profile& profile, EdfOptions& options) : EdfPage(profile, options, "ids_edfmethod", "ids_edfmdesc")
    {
        // The items stand in the order of EdfMethod, because the index is cast to the method and
        // back.
        for (const char* key : {"ids_edfc", "ids_edfw", "ids_edff"})
            m_method->addItem(glossan_string(key));
        m_method->setCurrentIndex(int(options.method));
        m_layout->addWidget(m_method);
        glossan_dialog(this, "IDD_EDF_METHOD");
    }
    // Asks the box and not m_options, which has the new choice only after Store. The quick method
    // has neither gains nor an alignment to choose, so both pages are skipped.
    int nextId() const override { return Method() == EdfMethod::Quick ? kFocusPage : kPyramidPage; }

private:
    EdfMethod Method() const { return EdfMethod(m_method->currentIndex()); }
    void Store() override
    {
        m_options.method = Method();
        m_profile.Set(kMethod, int(Method()));
    }

    QComboBox* m_method = new QComboBox;
};

class CEdfPydPage : public EdfPage {
public:
    CEdfPydPage(Profile& profile, EdfOptions& options) : EdfPage(profile, options, "ids_options", "ids_edfpdesc")
    {
        const QString captions[] = {u"Total Brightness:"_s, u"Detail Clarity:"_s, u"Background Brightness:"_s};
        QGridLayout& grid = AddGrid();
        for (const Gain& gain : kGains) {
            // The number of sliders made so far is the index of the caption. The captions must
            // therefore follow the order of kGains and be at least as many.
            const SliderRow row(grid, captions[m_sliders.size()], gain.names[0], Gain::kMin, Gain::kMax,
                                [](int value) { return QString::number(value); });
            m_sliders.emplace_back(&gain, row.slider);
        }
        QPushButton* defaults = AddButton(*m_layout, "defaults", u"Defaults"_s, [this] {
            // Moves the sliders only. Options and profile keep their values until Store.
            for (const auto& [gain, slider] : m_sliders)
                slider->setValue(m_options.method == EdfMethod::Selection ? gain->defaultValue : gain->weightingPreset);
        });
        m_layout->setAlignment(defaults, Qt::AlignRight);
        glossan_dialog(this, "IDD_EDF_PYD");
    }
    // The values depend on the method, which may change after going back, so they are loaded on
    // entering the page and not in the constructor.
    void initializePage() override
    {
        for (const auto& [gain, slider] : m_sliders)
            slider->setValue(m_profile.Get(gain->Of(m_options.method)));
    }

private:
    void Store() override
    {
        for (const auto& [gain, slider] : m_sliders) {
            // The gain names its field of EdfParams by a member pointer, so one loop serves them
            // all.
            m_options.params.*gain->member = slider->value();
            m_profile.Set(gain->Of(m_options.method), slider->value());
        }
    }

    std::vector<std::pair<const Gain*, QSlider*>> m_sliders;
};

class CEdfAlignPage : public EdfPage {
public:
    CEdfAlignPage(Profile& profile, EdfOptions& options) : EdfPage(profile, options, "ids_edfaa", "ids_edfadesc")
    {
        // The button's number is the value of EdfAlignMode, so the texts must keep the order of
        // the enum.
        for (int mode = 0; const QString& text : {u"None"_s, u"Shift + Scale"_s, u"Shift + Scale + Rotate"_s}) {
            auto* button = new QRadioButton(text);
            button->setObjectName(u"align%1"_s.arg(mode));
            m_layout->addWidget(button);
            m_modes.addButton(button, mode++);
        }
        const SliderRow row(AddGrid(), u"Maximum Angle:"_s, "maxAngle", 1, kLastPosition, [](int position) {
            return NumberToText(AngleOfPosition(position) / 10.0, 1) + glossan_string("ids_anglesym1");
        });
        m_angle = row.slider;
        const int stored = profile.Get(kMaxAnglePosition);
        const bool isValid = stored >= 1 && stored <= kLastPosition;
        // A stored position out of range gives way to the default. Going through the angle and
        // back then picks the lowest position of that angle: 50 means 5 tenths, which gives 46.
        m_angle->setValue(PositionOfAngle(AngleOfPosition(isValid ? stored : kMaxAnglePosition.defaultValue)));
        // Connected before a button is checked, so that the first check already enables or
        // disables the angle's row.
        connect(&m_modes, &QButtonGroup::idToggled, this,
                [this, row] { row.SetEnabled(Mode() == EdfAlignMode::Rotation); });
        m_modes.button(int(options.alignMode))->setChecked(true);
        glossan_dialog(this, "IDD_EDF_ALIGN");
    }
    // Ends the wizard here. By number, the quick method's page would come next.
    int nextId() const override { return -1; }
    void OnBack() override {}

private:
    EdfAlignMode Mode() const { return EdfAlignMode(m_modes.checkedId()); }
    void Store() override
    {
        m_options.alignMode = Mode();
        m_profile.Set(kAlignMode, int(Mode()));
        // Without rotation the angle stays as it was, in the options and in the profile.
        if (Mode() != EdfAlignMode::Rotation) return;
        m_options.params.maxAngle = AngleOfPosition(m_angle->value());
        // The profile keeps the slider's position, the options the angle in tenths of a degree.
        m_profile.Set(kMaxAnglePosition, m_angle->value());
    }

    QButtonGroup m_modes;
    QSlider* m_angle;
};

class CEdfFmPage : public EdfPage {
public:
    CEdfFmPage(Profile& profile, EdfOptions& options) : EdfPage(profile, options, "ids_edffm", "ids_edffdesc")
    {
        m_automatic->setChecked(profile.Get(kAutoReference));
        m_layout->addWidget(m_automatic);
        glossan_dialog(this, "IDD_EDF_FM");
    }
    void OnBack() override {}

private:
    void Store() override
    {
        m_options.params.autoReference = m_automatic->isChecked();
        m_profile.Set(kAutoReference, m_automatic->isChecked());
    }

    QCheckBox* m_automatic = new QCheckBox(u"Determine the reference image automatically"_s);
};
} // namespace

int AngleOfPosition(int position)
{
    // Position 46 gives 505 / 100 = 5 tenths, and 101 gives 10. The right half goes on from there:
    // 102 gives 109 / 10 = 10 again, 103 gives 11 and 201 gives 100.
    return position <= 101 ? (9 * position + 91) / 100 : (9 * position - 809) / 10;
}

// Rounded up, so that the position gives the same angle again.
int PositionOfAngle(int angle)
{
    // Adding 8 before dividing by 9 rounds up. Angle 5 gives 417 / 9 = 46, whereas 45 would fall
    // back to 4; angle 11 gives 18 / 9 + 101 = 103.
    return angle <= 10 ? (100 * angle - 91 + 8) / 9 : (10 * angle - 100 + 8) / 9 + 101;
}

// Method and alignment are read from the profile before the pages are made, since the constructors
// of their pages preselect them. The other options start with their defaults until a page stores
// them.
CEdfPropertySheet::CEdfPropertySheet(QWidget* parent, Profile& profile, QList<ChosenImage> candidates)
    : Wizard(parent, glossan_string("ids_edf")), m_options{EdfMethod(profile.Get(kMethod)),
                                                           EdfAlignMode(profile.Get(kAlignMode))}
{
    // A wizard starts with its lowest number, so this page comes first when it exists.
    if (!candidates.empty()) setPage(0, new CEDFSelectPage(std::move(candidates)));
    setPage(kMethodPage, new CEdfMethodPage(profile, m_options));
    setPage(kPyramidPage, new CEdfPydPage(profile, m_options));
    setPage(kAlignPage, new CEdfAlignPage(profile, m_options));
    setPage(kFocusPage, new CEdfFmPage(profile, m_options));
}
