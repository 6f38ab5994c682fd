#include "process/adjust/launchers.h"

#include "base/profile.h"
#include "image/colormaps.h"
#include "measure/objects/look.h"
#include "platform/glossan/glossan.h"
#include "process/imagemenu.h"
#include "process/previewdlg.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/pddllgradient.h"

#include <QComboBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

namespace {

// The colours are stored with red in the lowest byte.
constexpr IntSetting kStartColor{"PseudoColorDlg", "StartColor", 0x0000ff};
constexpr IntSetting kEndColor{"PseudoColorDlg", "EndColor", 0x4080ff};
constexpr IntSetting kMap{"PseudoColorDlg", "Enable", 0, 0, 27}; // 0: from the start to the end colour

class CPseudoColorDlg : public CPreviewDlg {
public:
    CPseudoColorDlg(QWidget* parent, PreviewSession& session, Profile& profile)
        : CPreviewDlg(parent, "IDD_PSEUDOCOLOR", u"Pseudo Color"_s, session), m_profile(profile), m_maps(new QComboBox),
          m_bar(new CPddllGradient), m_start(MakeColorButton(kStartColor)), m_end(MakeColorButton(kEndColor))
    {
        m_maps->addItem(glossan_string("ids_custom"));
        for (const char* name : GetPseudoColorMapNames())
            m_maps->addItem(glossan_string(PseudoColorMapKey(name).constData()));
        m_maps->setCurrentIndex(profile.Get(kMap));

        auto* form = new QFormLayout;
        form->addRow(u"Color &map:"_s, m_maps);
        form->addRow(u"&Start color:"_s, m_start);
        form->addRow(u"&End color:"_s, m_end);
        Content()->addLayout(form);
        m_bar->setMinimumSize(fontMetrics().averageCharWidth() * 44, fontMetrics().height() * 2);
        Content()->addWidget(m_bar, 1);

        connect(m_maps, &QComboBox::currentIndexChanged, this, &CPseudoColorDlg::Preview);
        connect(this, &QDialog::accepted, this, [this] { m_profile.Set(kMap, m_maps->currentIndex()); });
        Preview();
    }

private:
    static QColor ColorOf(const CColorButton& button, const IntSetting& setting)
    {
        return button.Color().value_or(QColor(FromColorRef(uint32_t(setting.defaultValue))));
    }

    CColorButton* MakeColorButton(const IntSetting& setting)
    {
        auto* button = new CColorButton;
        button->setObjectName(QLatin1String(setting.name));
        button->SetAutomatic(ColorOf(*button, setting));
        const int stored = m_profile.Get(setting);
        if (stored != setting.defaultValue && stored >= 0 && stored <= 0xffffff)
            button->SetColor(QColor(FromColorRef(uint32_t(stored))));
        connect(button, &CColorButton::Changed, this, &CPseudoColorDlg::Preview);
        connect(this, &QDialog::accepted, this,
                [this, button, &setting] { m_profile.Set(setting, int(ToColorRef(ColorOf(*button, setting).rgb()))); });
        return button;
    }

    void Preview()
    {
        const bool isCustom = m_maps->currentIndex() == 0;
        m_start->setEnabled(isCustom);
        m_end->setEnabled(isCustom);
        const ColorGradient gradient{isCustom ? ColorGradient::kTwoColors : m_maps->currentIndex(),
                                     ColorOf(*m_start, kStartColor).rgb(), ColorOf(*m_end, kEndColor).rgb()};
        m_bar->SetGradient(gradient);
        Session().Preview(InPlace([gradient](PackedDib& image) { return DibPseudoColor(image, gradient); }));
    }

    Profile& m_profile;
    QComboBox* m_maps;
    CPddllGradient* m_bar;
    CColorButton *m_start, *m_end;
};

} // namespace

void RunPseudoColorDialog(const Target& target)
{
    PreviewSession session(target.shell, *target.view);
    if (CPseudoColorDlg(target.shell.Window(), session, target.shell.GetServices().profile).exec() == QDialog::Accepted)
        session.Apply(StepName("ids_pdpseudocolor"));
}
