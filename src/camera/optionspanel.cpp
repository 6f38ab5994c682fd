#include "camera/optionspanel.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

COptionsPanel::COptionsPanel(Shell& shell, LiveCamera& camera)
    : CCameraBaseDlg(shell, camera), m_layout(new QVBoxLayout(this))
{
}

void COptionsPanel::Arrange(const CameraLayout& layout)
{
    for (const Control& control : m_controls)
        control.widget->setVisible(layout.Has(control.option));
}

void COptionsPanel::UpdateFromCamera()
{
    for (const Control& control : m_controls)
        if (Camera().Range(control.option)) control.show();
    EnableControls();
}

void COptionsPanel::OnOptionChanged(CameraOptionCode option)
{
    for (const Control& control : m_controls)
        if (control.option == option) control.show();
    EnableControls();
}

void COptionsPanel::AddWidget(CameraOptionCode option, QWidget* widget, std::function<void()> show)
{
    m_layout->addWidget(widget);
    m_controls.push_back({option, widget, std::move(show)});
}

CValueRow* COptionsPanel::AddValue(CameraOptionCode option, const QString& name, Unit unit)
{
    auto* row = new CValueRow(Camera(), option, name, unit);
    AddWidget(option, row, [row] { row->ShowValue(); });
    return m_controls.back().value = row;
}

QCheckBox* COptionsPanel::AddSwitch(CameraOptionCode option, const QString& name)
{
    auto* box = new QCheckBox(name);
    connect(box, &QCheckBox::clicked, this, [=, this](bool on) { Guarded([&] { Camera().Put(option, on); }); });
    AddWidget(option, box, [=, this] { box->setChecked(Camera().Get(option) != 0); });
    return box;
}

QWidget* COptionsPanel::AddChoice(CameraOptionCode option, const std::vector<std::pair<int, QString>>& values,
                                  Qt::Orientation direction)
{
    auto* box = new QWidget;
    auto* group = new QButtonGroup(box);
    auto* layout = new QBoxLayout(direction == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, box);
    layout->setContentsMargins({});
    for (const auto& [value, name] : values) {
        auto* button = new QRadioButton(name);
        group->addButton(button, value);
        layout->addWidget(button);
    }
    connect(group, &QButtonGroup::idClicked, this,
            [=, this](int value) { Guarded([&] { Camera().Put(option, value); }); });
    AddWidget(option, box, [=, this] {
        if (QAbstractButton* button = group->button(Camera().Get(option))) button->setChecked(true);
    });
    return box;
}

QPushButton* COptionsPanel::AddButton(const QString& text, std::function<void()> run)
{
    if (!m_buttons) m_layout->addLayout(m_buttons = new QHBoxLayout);
    auto* button = new QPushButton(text);
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // in equal columns, however narrow the pane
    connect(button, &QPushButton::clicked, this, [run = std::move(run)] { Guarded(run); });
    m_buttons->addWidget(button);
    return button;
}

void COptionsPanel::PutDefault(CameraOptionCode option)
{
    if (const auto range = Camera().Range(option)) Camera().Put(option, range->defaultValue);
}

void COptionsPanel::PutDefaults()
{
    for (const Control& control : m_controls)
        if (control.value) PutDefault(control.option);
}

void COptionsPanel::SetEditable(CameraOptionCode option, bool editable)
{
    for (const Control& control : m_controls) {
        if (control.option != option) continue;
        if (control.value)
            control.value->SetEditable(editable);
        else
            control.widget->setEnabled(editable);
    }
}
