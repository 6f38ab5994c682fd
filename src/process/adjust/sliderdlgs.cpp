// The adjustments whose dialogs are rows of sliders.
#include "process/adjust/launchers.h"

#include "base/text.h"
#include "image/adjust.h"
#include "process/imagemenu.h"
#include "process/previewdlg.h"
#include "view/shell.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

using Values = QList<double>;

// Values that change nothing give the image as it is: what the user accepts is a step.
ImageRoutine Adjusting(std::function<void(PackedDib&)> adjust)
{
    return InPlace([adjust = std::move(adjust)](PackedDib& image) {
        adjust(image);
        return true;
    });
}

NumberField AroundZero(const QString& label, int limit, int tickInterval = 10)
{
    return {.label = label, .min = double(-limit), .max = double(limit), .tickInterval = double(tickInterval)};
}

struct SliderDialog {
    const char* name;
    QString title;
    QList<NumberField> fields;
    void (*adjust)(PackedDib&, const Values&);
    const char* step;
};

void RunSliders(const Target& target, const SliderDialog& dialog, QString (*detail)(const Values&) = nullptr)
{
    PreviewSession session(target.shell, *target.view);
    const auto routineFor = [adjust = dialog.adjust](const Values& values) {
        return Adjusting([=](PackedDib& image) { adjust(image, values); });
    };
    if (const auto values =
            EditWithPreview(target.shell.Window(), dialog.name, dialog.title, dialog.fields, session, routineFor))
        session.Apply(StepName(dialog.step, detail ? detail(*values) : QString()));
}

QList<NumberField> FieldsOf(ColorModel model)
{
    switch (model) {
    case ColorModel::Rgb:
        return {AroundZero(u"R"_s, 100), AroundZero(u"G"_s, 100), AroundZero(u"B"_s, 100)};
    case ColorModel::Cmyk:
        return {AroundZero(u"C"_s, 100), AroundZero(u"M"_s, 100), AroundZero(u"Y"_s, 100)};
    case ColorModel::Hsi:
        return {AroundZero(u"H"_s, 180, 20), AroundZero(u"S"_s, 275, 20), AroundZero(u"I"_s, 442, 20)};
    case ColorModel::Hls:
        return {AroundZero(u"H"_s, 180, 20), AroundZero(u"L"_s, 100), AroundZero(u"S"_s, 100)};
    }
    return {};
}

class CAdjustColorDlg : public CPreviewDlg {
public:
    CAdjustColorDlg(QWidget* parent, PreviewSession& session)
        : CPreviewDlg(parent, "IDD_COLOR", u"Adjust Color"_s, session),
          m_sliders(new CNumberSliders(FieldsOf(ColorModel::Rgb)))
    {
        auto* models = new QHBoxLayout;
        for (int model = 0; const QString& text : {u"RGB"_s, u"CMYK"_s, u"HSI"_s, u"HLS"_s}) {
            auto* button = new QRadioButton(text);
            button->setObjectName(text.toLower());
            button->setChecked(model == 0);
            m_models.addButton(button, model++);
            models->addWidget(button);
        }
        Content()->addLayout(models);
        Content()->addWidget(m_sliders);

        QPushButton* ok = Buttons()->button(QDialogButtonBox::Ok);
        ok->setEnabled(false);
        connect(&m_models, &QButtonGroup::idClicked, this, [this, ok](int model) {
            m_sliders->SetFields(FieldsOf(ColorModel(model)));
            ok->setEnabled(false);
        });
        connect(m_sliders, &CNumberSliders::Changed, this, [this, ok] {
            ok->setEnabled(true);
            Session().Preview(
                Adjusting([model = ColorModel(m_models.checkedId()), v = m_sliders->Values()](PackedDib& image) {
                    DibAdjustColor(image, model, int(v[0]), int(v[1]), int(v[2]));
                }));
        });
    }

private:
    QButtonGroup m_models;
    CNumberSliders* m_sliders;
};

} // namespace

void RunBrightnessDialog(const Target& target)
{
    const auto adjust = [](PackedDib& image, const Values& values) {
        DibBrightness(image, int(values[0]));
        DibContrast(image, int(values[1]));
    };
    const QList fields{AroundZero(u"&Brightness:"_s, 150), AroundZero(u"&Contrast:"_s, 200)};
    RunSliders(target, {"IDD_ADJUSTBC", u"Adjust Brightness/Contrast"_s, fields, adjust, "ids_pdbcadj"});
}

void RunGammaDialog(const Target& target)
{
    const auto adjust = [](PackedDib& image, const Values& values) { DibGamma(image, values[0]); };
    const NumberField gamma{u"&Gamma:"_s, 0.1, 3, 1, 0.1, 1, 0.1};
    RunSliders(target, {"IDD_GAMMA", u"Gamma Adjustment"_s, {gamma}, adjust, "ids_pdgammaadj"},
               [](const Values& values) { return NumberToText(values[0], 1); });
}

void RunHmsDialog(const Target& target)
{
    const auto adjust = [](PackedDib& image, const Values& v) { DibAdjustHms(image, int(v[0]), int(v[1]), int(v[2])); };
    const QList fields{AroundZero(u"&Highlight:"_s, 100), AroundZero(u"&Midtone:"_s, 100),
                       AroundZero(u"&Shadow:"_s, 100)};
    RunSliders(target, {"IDD_HMS", u"Hightlight/Midtone/Shadow"_s, fields, adjust, "ids_pdhmsadj"});
}

void RunColorDialog(const Target& target)
{
    PreviewSession session(target.shell, *target.view);
    if (CAdjustColorDlg(target.shell.Window(), session).exec() == QDialog::Accepted)
        session.Apply(StepName("ids_pdcoloradj"));
}
