#include "camera/optionspanel.h"

#include <QCheckBox>
#include <QPushButton>
#include <QVBoxLayout>

COptionsPanel::COptionsPanel(Shell& shell, LiveCamera& camera)
    : CCameraBaseDlg(shell, camera), m_layout(new QVBoxLayout(this))
{
}

void COptionsPanel::UpdateFromCamera()
{
    for (const Control& control : m_controls) {
        const bool has = Camera().Range(control.option).has_value();
        control.widget->setVisible(has);
        if (has) control.show();
    }
    EnableControls();
}

void COptionsPanel::OnOptionChanged(CameraOption option)
{
    for (const Control& control : m_controls)
        if (control.option == option) control.show();
    EnableControls();
}

void COptionsPanel::AddWidget(CameraOption option, QWidget* widget, std::function<void()> show)
{
    m_layout->addWidget(widget);
    m_controls.push_back({option, widget, std::move(show)});
}

void COptionsPanel::AddValue(CameraOption option, const QString& name, Unit unit)
{
    auto* row = new CValueRow(Camera(), option, name, unit);
    AddWidget(option, row, [row] { row->ShowValue(); });
    m_controls.back().value = row;
}

void COptionsPanel::AddSwitch(CameraOption option, const QString& name)
{
    auto* box = new QCheckBox(name);
    connect(box, &QCheckBox::clicked, this, [=, this](bool on) { Guarded([&] { Camera().Put(option, on); }); });
    AddWidget(option, box, [=, this] { box->setChecked(Camera().Get(option) != 0); });
}

void COptionsPanel::AddButtons(const std::vector<Button>& buttons)
{
    auto* row = new QHBoxLayout;
    for (const Button& button : buttons) {
        auto* widget = new QPushButton(button.text);
        connect(widget, &QPushButton::clicked, this, [run = button.run] { Guarded(run); });
        widget->setToolTip(button.tip);
        row->addWidget(widget);
        if (button.option) m_controls.push_back({*button.option, widget, [] {}});
    }
    m_layout->addLayout(row);
}

void COptionsPanel::PutDefaults()
{
    for (const Control& control : m_controls) {
        const auto range = Camera().Range(control.option);
        if (control.value && range) Camera().Put(control.option, range->standard);
    }
}

void COptionsPanel::SetEditable(CameraOption option, bool editable)
{
    for (const Control& control : m_controls)
        if (control.option == option && control.value) control.value->SetEditable(editable);
}
