#include "count/colorcubedlg.h"

#include "count/picklayer.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "widgets/icons.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

using namespace Qt::StringLiterals;

static constexpr const char* kSection = "CountColorCubeDlg";
static constexpr IntSetting kAverage{kSection, "average", 1, 0, 2};

CCountColorCubeDlg::CCountColorCubeDlg(QWidget* parent, CountLayer& layer, CountCategory category)
    : CCountMethodDlg(parent, layer, std::move(category), kSection), m_maximum(SampleMax(layer.BitCount())),
      m_average(new QComboBox), m_color(new QLabel)
{
    setWindowTitle(u"Color"_s);
    m_layout->addLayout(MakePipettes());
    m_layout->addWidget(MakeTolerances());
    const auto apply = [this](const QByteArray& data) {
        const CountCategory preset = ReadPreset<CountColorCubeSave>(data).category;
        TakeOver(preset);
        m_category.param.samples = preset.param.samples;
        RefreshPreview();
    };
    AddCommonRows("IDD_COUNT_COLORCUBE", kColorCubePresets,
                  {.current =
                       [this] {
                           return CountColorCubeSave{m_layer.BitCount(), Category()}.ToJson().Dump();
                       },
                   .apply = apply,
                   .bits = [this] { return m_layer.BitCount(); }});

    OnPointer([this](std::optional<QPoint> pixel) { ShowPixelColor(pixel); });
    connect(layer.View().FindLayer<CountPickLayer>(), &CountPickLayer::Clicked, this, [this](QPoint pixel) {
        if (const auto color = SamplePixelColor(pixel)) Guarded([&] { AddColorSample(*color); });
        activateWindow(); // typing goes on here
        if (auto* number = qobject_cast<CNumEdit*>(focusWidget())) number->selectAll();
    });
    RefreshPreview();
    m_tolerances[0]->setFocus(); // not in a pipette
}

QLayout* CCountColorCubeDlg::MakePipettes()
{
    auto* row = new QHBoxLayout;
    const auto add = [&](const char* icon, const char* tip) {
        auto* button = new QToolButton;
        button->setObjectName(QLatin1String(icon));
        button->setIcon(ProgramIcon(icon));
        button->setToolTip(glossan_string(tip));
        button->setAccessibleName(button->toolTip());
        button->setCheckable(true);
        button->setAutoExclusive(true);
        row->addWidget(button);
        return button;
    };
    add("count-pipette-plus", "ids_pipetteplus")->setChecked(true);
    m_minus = add("count-pipette-minus", "ids_pipetteminus");
    m_average->addItems({u"1*1"_s, u"3*3"_s, u"5*5"_s});
    m_average->setToolTip(glossan_string("ids_pipetteaverage"));
    m_average->setCurrentIndex(m_profile.Get(kAverage));
    connect(m_average, &QComboBox::currentIndexChanged, this, [this](int index) { m_profile.Set(kAverage, index); });
    row->addWidget(m_average);
    row->addWidget(m_color, 1);
    return row;
}

QWidget* CCountColorCubeDlg::MakeTolerances()
{
    auto* group = new QGroupBox(u"Tolerance"_s);
    auto* row = new QHBoxLayout(group);
    const int usual = 10 * (m_maximum + 1) / 256;
    for (size_t channel = 0; const QString& text : {u"&R:"_s, u"&G:"_s, u"&B:"_s}) {
        auto* edit = m_tolerances[channel] = new CNumEdit(0, m_maximum, CNumEdit::Policy::Refuse);
        edit->SetFailureKeys("ids_intminmax", "ids_inputv");
        edit->SetValue(std::clamp(m_profile.GetProfileInt(QLatin1String(kSection), ToleranceName(channel++), usual), 0,
                                  m_maximum));
        auto* label = new QLabel(text);
        label->setBuddy(edit);
        row->addWidget(label);
        row->addWidget(edit, 1);
    }
    return group;
}

QString CCountColorCubeDlg::ToleranceName(size_t channel) const
{
    return u"t%1%2"_s.arg(QChar(u"rgb"[channel])).arg(m_layer.BitCount());
}

std::optional<std::array<int, 3>> CCountColorCubeDlg::SamplePixelColor(QPoint pixel) const
{
    return m_layer.StartSegmentation().dulex_segm_pos(true, pixel, m_average->currentIndex());
}

void CCountColorCubeDlg::ShowPixelColor(std::optional<QPoint> pixel)
{
    const auto color = pixel ? SamplePixelColor(*pixel) : std::nullopt;
    m_color->setText(color ? u"RGB: %1, %2, %3"_s.arg((*color)[0]).arg((*color)[1]).arg((*color)[2]) : u"RGB:"_s);
}

void CCountColorCubeDlg::AddColorSample(const std::array<int, 3>& color)
{
    CommitNumbers(this);
    const auto bound = [&](size_t channel, int side) {
        return std::clamp(color[channel] + side * m_tolerances[channel]->GetInt(), 0, m_maximum);
    };
    m_category.param.samples.push_back(
        {{bound(0, -1), bound(0, 1), bound(1, -1), bound(1, 1), bound(2, -1), bound(2, 1)}, m_minus->isChecked()});
    RefreshPreview();
}

void CCountColorCubeDlg::RefreshPreview()
{
    m_ok->setEnabled(!m_category.param.samples.empty());
    Preview();
}

void CCountColorCubeDlg::accept()
{
    for (size_t channel = 0; const CNumEdit* edit : m_tolerances)
        m_profile.WriteProfileInt(QLatin1String(kSection), ToleranceName(channel++), edit->GetInt());
    CCountMethodDlg::accept();
}
