#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QComboBox>

using enum PixelFormatCode;
using CameraOptionCode::BitDepth, CameraOptionCode::PixelFormat;
using namespace Qt::StringLiterals;

namespace {
constexpr const char* kPixelFormatName = "IDD_CAMERAPIXELFORMAT";

// In the order of the list. A camera's higher depth is the first of the deep ones that it announces.
constexpr PixelFormatCode kDeep[] = {Raw10, Raw10Packed, Raw11, Raw12, Raw12Packed, Raw14, Raw14Packed, Raw16};
constexpr PixelFormatCode kDeveloped[] = {Rgb888, Yuv411, Vuyy, Uyvy, Yuv444};

// Sensors with complementary filters count as raw ones of the same depth.
bool Announces(const CameraModelInfo& model, PixelFormatCode format)
{
    const PixelFormatCode same = format == Raw8 ? Gmcy8 : format == Raw12 ? Gmcy12 : format;
    return std::ranges::count(model.formats, format) || std::ranges::count(model.formats, same);
}

PixelFormatCode HighFormat(const CameraModelInfo& model)
{
    const auto found = std::ranges::find_if(kDeep, [&](PixelFormatCode format) { return Announces(model, format); });
    return found == std::end(kDeep) ? Raw16 : *found;
}

QString BitsText(int bits)
{
    return glossan_string("ids_bits", {QString::number(bits)});
}

QString DepthText(PixelFormatCode format, const QString& gap)
{
    const bool isPacked = format == Raw10Packed || format == Raw12Packed || format == Raw14Packed;
    const QString bits = BitsText(InfoOf(format).sampleBits);
    return isPacked ? u"%1%2(%3)"_s.arg(bits, gap, glossan_string("ids_packed")) : bits;
}

QString HighDepthLabel(const CameraModelInfo& model)
{
    return DepthText(HighFormat(model), {});
}

QString OwnFormatText(PixelFormatCode format)
{
    const PixelFormatInfo& info = InfoOf(format);
    const QString name = QLatin1String(info.name);
    return info.hdr ? u"%1 (%2)"_s.arg(BitsText(info.pixelBits), name) : name;
}

// Locks the format during a recording.
class CFormatPanel : public COptionsPanel {
protected:
    CFormatPanel(Shell& shell, LiveCamera& camera, CameraOptionCode option)
        : COptionsPanel(shell, camera), m_option(option)
    {
    }
    void UpdateEnabled() override { SetLocked(m_option, Camera().IsSizeLocked()); }

private:
    const CameraOptionCode m_option;
};

enum Button { Low, High, Hdr };

class CCameraBitDepthDlg : public CFormatPanel {
public:
    CCameraBitDepthDlg(Shell& shell, LiveCamera& camera);
};

CCameraBitDepthDlg::CCameraBitDepthDlg(Shell& shell, LiveCamera& camera) : CFormatPanel(shell, camera, BitDepth)
{
    AddChoice(
        BitDepth, {{Low, BitsText(8)}, {High, BitsText(16)}}, Qt::Horizontal,
        [this](int id) { Camera().Put(BitDepth, id == Low ? 8 : Camera().Range(BitDepth)->max); },
        [this](QButtonGroup& buttons) {
            buttons.button(High)->setText(HighDepthLabel(Camera().Model()));
            buttons.button(Camera().Get(BitDepth) > 8 ? High : Low)->setChecked(true);
        });
    glossan_dialog(this, "IDD_CAMERABITDEPTH");
}

// Eight bits, the higher depth, or the camera's own format for HDR.
class CCameraPixelFormat3Dlg : public CFormatPanel {
public:
    CCameraPixelFormat3Dlg(Shell& shell, LiveCamera& camera);

private:
    PixelFormatCode FormatOf(int id) const;
    void ShowFormat(QButtonGroup& buttons);
};

CCameraPixelFormat3Dlg::CCameraPixelFormat3Dlg(Shell& shell, LiveCamera& camera)
    : CFormatPanel(shell, camera, PixelFormat)
{
    AddChoice(
        PixelFormat, {{Low, BitsText(8)}, {High, BitsText(16)}, {Hdr, u"HDR"_s}}, Qt::Vertical,
        [this](int id) { Camera().Put(PixelFormat, OptionValue(FormatOf(id))); },
        [this](QButtonGroup& buttons) { ShowFormat(buttons); });
    glossan_dialog(this, kPixelFormatName);
}

PixelFormatCode CCameraPixelFormat3Dlg::FormatOf(int id) const
{
    return id == Low ? Raw8 : id == High ? HighFormat(Camera().Model()) : Camera().Model().ownFormats.front();
}

void CCameraPixelFormat3Dlg::ShowFormat(QButtonGroup& buttons)
{
    const auto format = PixelFormatCode(Camera().Get(PixelFormat));
    buttons.button(High)->setText(HighDepthLabel(Camera().Model()));
    buttons.button(Hdr)->setText(OwnFormatText(FormatOf(Hdr)));
    buttons.button(format == Raw8 ? Low : InfoOf(format).hdr ? Hdr : High)->setChecked(true);
}

// All that the camera takes at its present resolution.
class CCameraPixelFormatDlg : public CFormatPanel {
public:
    CCameraPixelFormatDlg(Shell& shell, LiveCamera& camera);
    void OnGeometryChanged() override;

private:
    void FillFormatList();
    QComboBox* m_list;
};

CCameraPixelFormatDlg::CCameraPixelFormatDlg(Shell& shell, LiveCamera& camera)
    : CFormatPanel(shell, camera, PixelFormat), m_list(new QComboBox)
{
    connect(m_list, &QComboBox::activated, this,
            [this] { Guarded([this] { Camera().Put(PixelFormat, m_list->currentData().toInt()); }); });
    AddWidget(PixelFormat, m_list, [this] { FillFormatList(); });
    glossan_dialog(this, kPixelFormatName);
}

void CCameraPixelFormatDlg::OnGeometryChanged()
{
    if (Camera().Model().Has(CameraFlag::ChangingFormats)) FillFormatList();
    UpdateEnabled();
}

void CCameraPixelFormatDlg::FillFormatList()
{
    const CameraModelInfo& model = Camera().Model();
    const std::vector<OptionChoice> taken = Camera().List(PixelFormat);
    const auto add = [&](PixelFormatCode format, const QString& text) {
        if (std::ranges::count(taken, OptionValue(format), &OptionChoice::value)) m_list->addItem(text, int(format));
    };
    m_list->clear();
    if (Announces(model, Raw8)) add(Raw8, BitsText(8));
    for (const PixelFormatCode format : kDeep)
        if (Announces(model, format)) add(format, DepthText(format, u" "_s));
    for (const PixelFormatCode format : kDeveloped)
        if (Announces(model, format)) add(format, QLatin1String(InfoOf(format).name));
    for (const PixelFormatCode format : model.ownFormats)
        add(format, OwnFormatText(format));
    m_list->setCurrentIndex(m_list->findData(int(Camera().Get(PixelFormat))));
}

} // namespace

void RegisterPixelFormatPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::BitDepth, MakePanel<CCameraBitDepthDlg>});
    table.Add({CameraPaneGroupId::PixelFormat, MakePanel<CCameraPixelFormatDlg>});
    table.Add({CameraPaneGroupId::PixelFormat, MakePanel<CCameraPixelFormat3Dlg>,
               [](const CameraLayout& layout) { return layout.formatType == FormatType::WithHdr; }});
}
