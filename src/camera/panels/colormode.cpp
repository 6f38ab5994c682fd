/*
 * Makes the panels for colour mode and for conversion gain. A mode is no option of its own: the
 * first panel spreads it over Gray and Negative when a button is chosen, and UpdateEnabled puts it
 * together again from the two. Arrange has to tell it first whether Negative applies. The gain
 * panel writes one option, and its values depend on the kind of gains it was made for.
 */
#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// Colour or grey; for the FBS family also negative.
class CCameraModeDlg : public COptionsPanel {
public:
    CCameraModeDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override;

protected:
    void UpdateEnabled() override;

private:
    enum Mode { kColor, kGray, kNegative };
    QButtonGroup* m_modes;
    bool m_hasNegative = false;
};

CCameraModeDlg::CCameraModeDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    // Gray is put for each pick, so Negative sends Gray 0 and Negative 1, and Color sends 0 for
    // both. The Negative option is left alone where Arrange found none.
    const auto put = [this](int mode) {
        Camera().Put(Gray, mode == kGray);
        if (m_hasNegative) Camera().Put(Negative, mode == kNegative);
    };
    m_modes = AddChoice(Gray, {{kColor, u"Color"_s}, {kGray, u"Gray"_s}, {kNegative, u"Negative"_s}}, Qt::Horizontal,
                        put, {});
    glossan_dialog(this, "IDD_CAMERAMODE");
}

void CCameraModeDlg::Arrange(const CameraLayout& layout)
{
    m_hasNegative = layout.type == CameraDeviceType::Fbs;
    m_modes->button(kNegative)->setVisible(m_hasNegative);
}

void CCameraModeDlg::UpdateEnabled()
{
    const bool isMonochrome = Camera().Model().monochrome;
    for (QAbstractButton* button : m_modes->buttons())
        button->setEnabled(!isMonochrome && Camera().Range(Gray));
    // Negative wins over Gray, and a monochrome camera counts as gray whatever its Gray option
    // says.
    const Mode mode = m_hasNegative && Camera().Get(Negative) ? kNegative
                      : isMonochrome || Camera().Get(Gray)    ? kGray
                                                              : kColor;
    m_modes->button(mode)->setChecked(true);
}

// The sensor's conversion gain. Formats for HDR choose it themselves, except where HDR is one of the gains.
class CCameraCGDlg : public COptionsPanel {
public:
    CCameraCGDlg(Shell& shell, LiveCamera& camera, ConversionGains gains);

protected:
    void UpdateEnabled() override;

private:
    const ConversionGains m_gains;
};

CCameraCGDlg::CCameraCGDlg(Shell& shell, LiveCamera& camera, ConversionGains gains)
    : COptionsPanel(shell, camera), m_gains(gains)
{
    std::vector<std::pair<int, QString>> values{{1, u"HCG"_s}, {0, u"LCG"_s}};
    // The value 2 has two meanings: HDR at the end, or MCG between the others, so that the order
    // is HCG, MCG, LCG.
    if (gains == ConversionGains::WithHdr) values.emplace_back(2, u"HDR"_s);
    if (gains == ConversionGains::WithMiddle) values.emplace(values.begin() + 1, 2, u"MCG"_s);
    AddChoice(ConversionGain, values);
    glossan_dialog(this, "IDD_CAMERACG");
}

void CCameraCGDlg::UpdateEnabled()
{
    SetEditable(ConversionGain,
                m_gains == ConversionGains::WithHdr || !InfoOf(PixelFormatCode(Camera().Get(PixelFormat))).hdr);
}

} // namespace

void RegisterColorModePanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::ColorMode, MakePanel<CCameraModeDlg>});
    // One panel per kind, each with a test on the layout; a layout has one kind, so at most one of
    // the three matches.
    for (const ConversionGains gains : {ConversionGains::Two, ConversionGains::WithHdr, ConversionGains::WithMiddle})
        table.Add({CameraPaneGroupId::ConversionGain,
                   [gains](Shell& shell, LiveCamera& camera, const CommandTable&) {
                       return new CCameraCGDlg(shell, camera, gains);
                   },
                   [gains](const CameraLayout& layout) { return layout.conversionGains == gains; }});
}
