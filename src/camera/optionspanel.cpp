#include "camera/optionspanel.h"

#include "camera/equalcolumns.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

COptionsPanel::COptionsPanel(Shell& shell, LiveCamera& camera)
    : CCameraBaseDlg(shell, camera), m_layout(new QVBoxLayout(this))
{
}

void COptionsPanel::SetShown(CameraOptionCode option, bool shown)
{
    for (const Control& control : m_controls)
        if (control.option == option) control.widget->setVisible(shown);
}

void COptionsPanel::UpdateFromCamera()
{
    ShowValues();
}

void COptionsPanel::ShowValues()
{
    for (const Control& control : m_controls) {
        control.widget->setEnabled(Camera().Range(control.option).has_value());
        control.show(); // also of what it lacks: the camera before may have had it
    }
    UpdateEnabled();
}

void COptionsPanel::OnOptionChanged(CameraOptionCode option)
{
    for (const Control& control : m_controls)
        if (control.option == option) control.show();
    UpdateEnabled();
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

QCheckBox* COptionsPanel::AddSwitch(CameraOptionCode option, const QString& name, std::function<void(bool on)> put)
{
    auto* box = new QCheckBox(name);
    connect(box, &QCheckBox::clicked, this,
            [=, this](bool on) { Guarded([&] { put ? put(on) : Camera().Put(option, on); }); });
    AddWidget(option, box, [=, this] { box->setChecked(Camera().Get(option) != 0); });
    return box;
}

QButtonGroup* COptionsPanel::AddChoice(CameraOptionCode option, const Choices& values, Qt::Orientation direction)
{
    const auto show = [=, this](QButtonGroup& group) {
        group.setExclusive(false); // none is checked for a value that has no name, or where there is none
        for (QAbstractButton* button : group.buttons())
            button->setChecked(Camera().Range(option) && group.id(button) == Camera().Get(option));
        group.setExclusive(true);
    };
    return AddChoice(
        option, values, direction, [=, this](int value) { Camera().Put(option, value); }, show);
}

QButtonGroup* COptionsPanel::AddChoice(CameraOptionCode option, const Choices& ids, Qt::Orientation direction,
                                       std::function<void(int id)> put, std::function<void(QButtonGroup&)> show)
{
    auto* box = new QWidget;
    auto* group = new QButtonGroup(box);
    auto* layout = new QBoxLayout(direction == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, box);
    layout->setContentsMargins({});
    for (const auto& [id, name] : ids) {
        auto* button = new QRadioButton(name);
        group->addButton(button, id);
        layout->addWidget(button);
    }
    connect(group, &QButtonGroup::idClicked, this, [put = std::move(put)](int id) { Guarded([&] { put(id); }); });
    AddWidget(option, box, [group, show = std::move(show)] {
        if (show) show(*group);
    });
    return group;
}

QComboBox* COptionsPanel::AddList(CameraOptionCode option, const QString& name,
                                  std::function<QString(const OptionChoice&)> text)
{
    auto* box = new QWidget;
    auto* list = new QComboBox;
    list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    auto* layout = new QHBoxLayout(box);
    layout->setContentsMargins({});
    if (!name.isEmpty()) layout->addWidget(new QLabel(name));
    layout->addWidget(list, 1);
    connect(list, &QComboBox::activated, this,
            [=, this] { Guarded([&] { Camera().Put(option, list->currentData().toLongLong()); }); });
    AddWidget(option, box, [=, this] {
        list->clear();
        for (const OptionChoice& choice : Camera().List(option))
            list->addItem(text ? text(choice) : choice.name, qlonglong(choice.value));
        list->setCurrentIndex(list->findData(qlonglong(Camera().Get(option))));
    });
    return list;
}

QPushButton* COptionsPanel::AddButton(const QString& text, std::function<void()> run)
{
    if (!m_buttons) m_layout->addLayout(m_buttons = new EqualColumns);
    auto* button = new QPushButton(text);
    connect(button, &QPushButton::clicked, this, [run = std::move(run)] { Guarded(run); });
    m_buttons->addWidget(button);
    return button;
}

QLabel* COptionsPanel::AddNote(const QString& text)
{
    auto* note = new QLabel(text);
    note->setWordWrap(true);
    m_layout->addWidget(note);
    return note;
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
            control.widget->setEnabled(editable && Camera().Range(option));
    }
}

void COptionsPanel::SetLocked(CameraOptionCode option, bool locked)
{
    for (const Control& control : m_controls)
        if (control.option == option) Lock(*control.widget, locked);
    SetEditable(option, !locked);
}
