#include "camera/optionspanel.h"
#include "camera/panels/choicelist.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QCheckBox>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// For USB and network cameras. Those of the FBS family have their negative among the colour modes.
class CCameraMiscUvcNetDlg : public COptionsPanel {
public:
    CCameraMiscUvcNetDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override { SetShown(Negative, layout.type != CameraDeviceType::Fbs); }
    void OnGeometryChanged() override { ShowValues(); }
};

CCameraMiscUvcNetDlg::CCameraMiscUvcNetDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddValue(Sharpness, u"Sharpness:"_s);
    AddValue(DenoiseLevel, u"Denoise:"_s);
    AddSwitch(Negative, u"Negative"_s);
    AddButton(u"Defaults"_s, [this] {
        PutDefaults();
        if (Camera().Model().type != CameraDeviceType::Fbs) Camera().Put(Negative, 0);
    });
    glossan_dialog(this, "IDD_CAMERAMISC");
}

// For the other cameras. Astronomy has the full well in place of the tone mapping, and keeps its sensor's modes.
class CCameraMiscDlg : public COptionsPanel {
public:
    CCameraMiscDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;

protected:
    void PutDefaults() override;

private:
    CChoiceList* AddChoiceList(CameraOptionCode option, const QString& name, const CChoiceList::Items& items,
                               OptionValue missing = 0); // what it shows for a camera without the option

    const bool m_astronomy = GetShell().GetServices().Astronomy();
    const CChoiceList::Items m_methods{{0, glossan_string("ids_bilinear")},
                                       {4, glossan_string("ids_ea")},
                                       {1, glossan_string("ids_vng")},
                                       {3, glossan_string("ids_ahd")}};
    CChoiceList* m_demosaic;
};

CCameraMiscDlg::CCameraMiscDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(Negative, u"Negative"_s);
    QCheckBox* lowNoise = AddSwitch(LowNoise, u"Low Noise"_s);
    AddSwitch(LowPower, u"Low Power Consumption"_s);
    if (m_astronomy) AddSwitch(HighFullWell, u"High Fullwell Capacity"_s);
    m_demosaic = AddChoiceList(DemosaicMethod, u"Debayer:"_s, m_methods);
    if (!m_astronomy)
        AddChoiceList(
            ToneMapping, u"Tone Mapping:"_s,
            {{2, glossan_string("ids_log")}, {1, glossan_string("ids_poly")}, {0, glossan_string("ids_dis")}});
    AddChoiceList(TailLight, u"Tail Light:"_s, {{0, glossan_string("ids_off")}, {1, glossan_string("ids_on")}}, 1);
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAMISC");
    lowNoise->setText(u"%1 (%2)"_s.arg(lowNoise->text(), glossan_string("ids_lntip")));
}

CChoiceList* CCameraMiscDlg::AddChoiceList(CameraOptionCode option, const QString& name,
                                           const CChoiceList::Items& items, OptionValue missing)
{
    auto* list = new CChoiceList(name, items, [=, this](int value) { Camera().Put(option, value); });
    AddWidget(option, list, [=, this] { list->ShowValue(Camera().Range(option) ? Camera().Get(option) : missing); });
    return list;
}

void CCameraMiscDlg::UpdateFromCamera()
{
    m_demosaic->SetItems(Camera().Range(DemosaicMethod) ? m_methods
                                                        : CChoiceList::Items{{0, glossan_string("ids_na")}});
    ShowValues();
}

void CCameraMiscDlg::PutDefaults()
{
    Camera().Put(Negative, 0);
    Camera().Put(DemosaicMethod, 0);
    Camera().Put(TailLight, 1);
    if (m_astronomy) return;
    Camera().Put(ToneMapping, 2);
    PutDefault(LowNoise);
    PutDefault(LowPower);
}

bool HasSdkPanel(const CameraLayout& layout)
{
    using enum CameraDeviceType;
    return layout.IsSdk() || layout.type == NetworkCheck || layout.type == NetworkCheckGain;
}

} // namespace

void RegisterMiscPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Misc, MakePanel<CCameraMiscUvcNetDlg>});
    table.Add({CameraPaneGroupId::Misc, MakePanel<CCameraMiscDlg>, HasSdkPanel});
}
