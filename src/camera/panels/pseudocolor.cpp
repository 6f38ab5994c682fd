#include "camera/equalcolumns.h"
#include "camera/optionspanel.h"
#include "camera/panels/choicelist.h"
#include "camera/panels/register.h"
#include "capture/live/liverecorder.h"
#include "measure/objects/look.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/pddllgradient.h"

#include <QBoxLayout>
#include <QLabel>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

constexpr uint32_t kAutomaticStart = 0x0000FF, kAutomaticEnd = 0x4080FF;

class CCameraPseudoDlg : public COptionsPanel {
public:
    CCameraPseudoDlg(Shell& shell, LiveCamera& camera);

protected:
    void UpdateEnabled() override;

private:
    void AddColor(CameraOptionCode option, const QString& name, uint32_t automatic);
    QRgb ColorOf(CameraOptionCode option) const { return FromColorRef(uint32_t(Camera().Get(option))); }

    CPddllGradient* m_strip = new CPddllGradient;
};

CCameraPseudoDlg::CCameraPseudoDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    CChoiceList::Items items{{0, glossan_string("ids_dis")}, {ColorGradient::kTwoColors, glossan_string("ids_custom")}};
    for (int map = 0; const char* name : GetPseudoColorMapNames())
        items.emplace_back(++map, glossan_string(PseudoColorMapKey(name).constData()));
    auto* maps = new CChoiceList(u"Color Table:"_s, items, [this](int map) { Camera().Put(PseudoColorMap, map); });
    AddWidget(PseudoColorMap, maps, [=, this] { maps->ShowValue(Camera().Get(PseudoColorMap)); });
    m_strip->setFixedHeight(fontMetrics().height() * 3 / 2);
    Layout()->addWidget(m_strip);
    AddColor(PseudoColorStart, u"Start Color:"_s, kAutomaticStart);
    AddColor(PseudoColorEnd, u"End Color:"_s, kAutomaticEnd);
    glossan_dialog(this, "IDD_PSEUDOCOLOR");
}

void CCameraPseudoDlg::AddColor(CameraOptionCode option, const QString& name, uint32_t automatic)
{
    auto* button = new CColorButton;
    button->SetAutomatic(QColor(FromColorRef(automatic)));
    connect(button, &CColorButton::Changed, this, [=, this] {
        Guarded([&] { Camera().Put(option, button->Color() ? ToColorRef(button->Color()->rgb()) : automatic); });
    });
    auto* row = new QWidget;
    auto* layout = new EqualColumns(row);
    layout->addWidget(new QLabel(name));
    layout->addWidget(button);
    AddWidget(option, row, [=, this] {
        button->SetColor(Camera().Get(option) == automatic ? std::nullopt : std::optional(QColor(ColorOf(option))));
    });
}

void CCameraPseudoDlg::UpdateEnabled()
{
    const int map = int(Camera().Get(PseudoColorMap));
    SetLocked(PseudoColorMap, Camera().Model().monochrome && Camera().Recorder().NeedsOneFormat());
    for (const CameraOptionCode color : {PseudoColorStart, PseudoColorEnd})
        SetEditable(color, map == ColorGradient::kTwoColors);
    m_strip->SetGradient({map, ColorOf(PseudoColorStart), ColorOf(PseudoColorEnd)});
}

} // namespace

void RegisterPseudoColorPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::PseudoColor, MakePanel<CCameraPseudoDlg>});
}
