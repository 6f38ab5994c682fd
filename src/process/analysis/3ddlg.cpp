#include "process/analysis/3ddlg.h"

#include "base/profile.h"
#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "process/analysis/3dsurface.h"
#include "widgets/dialogs.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QSlider>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kAxis{"pddll/3DDlg", "Axis"};
constexpr BoolSetting kEnableLight{"pddll/3DDlg", "EnableLight"};

template <class Layout> Layout* AddGroup(QBoxLayout& parent, const QString& title)
{
    auto* group = new QGroupBox(title);
    parent.addWidget(group);
    return new Layout(group);
}

template <class Number> auto Getter(const Number& number)
{
    return [&number] { return float(number); };
}

template <class Number> auto Setter(Number& number)
{
    return [&number](float value) { number = Number(value); };
}

} // namespace

C3DDlg::C3DDlg(const PackedDib& image, Profile& profile, QWidget* parent)
    : QDialog(parent), m_profile(profile), m_surface(new C3DSurface(image))
{
    setWindowTitle(u"3D Surface"_s);
    create(); // or Qt 6.8 would make the main window anew for the plot, and floating panes would lose it
    auto* pages = new QTabWidget;
    QWidget* renderMode = MakeRenderModePage();
    QWidget* lighting = MakeLightingPage();
    pages->hide();

    auto* left = new QVBoxLayout;
    left->addWidget(m_surface, 1);
    left->addLayout(MakeViewControls(pages));
    auto* layout = new QHBoxLayout(this);
    layout->addLayout(left, 1);
    layout->addWidget(pages);
    glossan_dialog(this, "IDD_3DDLG");
    pages->addTab(renderMode, glossan_string("ids_3drender"));
    pages->addTab(lighting, glossan_string("ids_3dlight"));

    connect(m_surface, &C3DSurface::Turned, this, &C3DDlg::SyncControls);
    m_surface->axisShown = profile.Get(kAxis);
    m_surface->look.lighting = profile.Get(kEnableLight);
    SyncControls();
}

void C3DDlg::AddSlider(QGridLayout& grid, const SliderRow& row)
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setObjectName(QLatin1String(row.name));
    slider->setRange(row.min, row.max);
    slider->setTickInterval(row.ticks);
    slider->setTickPosition(QSlider::TicksBelow);
    slider->setMinimumWidth(130);
    auto* value = new QLabel;
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    value->setMinimumWidth(fontMetrics().horizontalAdvance(u"0000"_s));
    const int line = grid.count() / 3;
    grid.addWidget(new QLabel(row.label), line, 0);
    grid.addWidget(slider, line, 1);
    grid.addWidget(value, line, 2);

    const float steps = row.isFraction ? float(row.max - row.min) : 1; // to a unit
    connect(slider, &QSlider::valueChanged, this, [=, this](int position) {
        row.set(float(position) / steps);
        SyncControls();
    });
    m_syncs.push_back([=] {
        const QSignalBlocker blocker(slider);
        slider->setValue(qRound(row.get() * steps));
        value->setText(NumberToText(row.get(), row.isFraction ? 2 : 0));
    });
}

QCheckBox* C3DDlg::MakeCheckBox(const char* name, const QString& text, const bool& shown, std::function<void(bool)> set)
{
    auto* box = new QCheckBox(text);
    box->setObjectName(QLatin1String(name));
    connect(box, &QCheckBox::clicked, this, [=, this](bool on) {
        set(on);
        SyncControls();
    });
    m_syncs.push_back([box, &shown] { box->setChecked(shown); });
    return box;
}

QLayout* C3DDlg::MakeViewControls(QWidget* pages)
{
    auto* controls = new QHBoxLayout;
    auto* grid = new QGridLayout;
    controls->addLayout(grid, 1);
    controls->addSpacing(12);
    int &z = m_surface->camera.rotationZ, &x = m_surface->camera.rotationX;
    AddSlider(*grid, {"rotationZ", u"Z:"_s, -SurfaceCamera::kMaxRotationZ, SurfaceCamera::kMaxRotationZ, 18, Getter(z),
                      Setter(z)});
    AddSlider(*grid, {"rotationX", u"X:"_s, SurfaceCamera::kMinRotationX, SurfaceCamera::kMaxRotationX, 8, Getter(x),
                      Setter(x)});
    AddGroup<QHBoxLayout>(*controls, u"Axis"_s)
        ->addWidget(MakeCheckBox("axis", u"Shown"_s, m_surface->axisShown, [this](bool on) {
            m_surface->axisShown = on;
            m_profile.Set(kAxis, on);
        }));
    AddButton(*controls, "reset", u"Reset"_s, [this] {
        m_surface->Reset();
        m_polygon = m_surface->look.filled;
        SyncControls();
    });
    AddButton(*controls, "close", u"Close"_s, [this] { reject(); });
    AddButton(*controls, "expand", u">>"_s, [=, this] { OnExpand(pages, findChild<QPushButton*>(u"expand"_s)); });
    return controls;
}

QWidget* C3DDlg::MakeRenderModePage()
{
    SurfaceLook& look = m_surface->look;
    auto* page = new QWidget;
    auto* layout = new QVBoxLayout(page);

    auto* modes = AddGroup<QVBoxLayout>(*layout, u"Mode"_s);
    for (const auto& row : {std::pair(SurfaceRenderMode::Line, u"Line"_s),
                            {SurfaceRenderMode::Quads, u"Quads"_s},
                            {SurfaceRenderMode::Triangle, u"Triangle"_s}}) {
        auto* button = new QRadioButton(row.second);
        button->setObjectName(row.second.toLower());
        modes->addWidget(button);
        connect(button, &QRadioButton::clicked, this, [this, &look, mode = row.first] {
            look.mode = mode;
            SyncControls();
        });
        m_syncs.push_back([button, &look, mode = row.first] { button->setChecked(look.mode == mode); });
    }
    QCheckBox* polygon = MakeCheckBox("polygon", u"Polygon"_s, m_polygon, [this](bool on) { m_polygon = on; });
    modes->addWidget(polygon);
    m_syncs.push_back([polygon, &look] { polygon->setEnabled(look.mode != SurfaceRenderMode::Line); });

    auto* slice = AddGroup<QGridLayout>(*layout, u"Slice"_s);
    AddSlider(*slice, {"rowStep", u"Horizontal"_s, 1, 10, 2, Getter(look.rowStep), Setter(look.rowStep)});
    AddSlider(*slice, {"columnStep", u"Vertical"_s, 1, 10, 2, Getter(look.columnStep), Setter(look.columnStep)});

    layout->addWidget(MakeCheckBox("trueColor", u"True Color"_s, look.trueColor, [&look](bool on) {
        look.trueColor = on;
        if (!on) look.lighting = false;
    }));
    layout->addStretch();
    glossan_dialog(page, "IDD_RENDER_MODE");
    return page;
}

QWidget* C3DDlg::MakeLightingPage()
{
    SurfaceLook& look = m_surface->look;
    auto* page = new QWidget;
    auto* layout = new QVBoxLayout(page);
    QCheckBox* enable = MakeCheckBox("light", u"Enable Light"_s, look.lighting, [this](bool on) { OnEnableLight(on); });
    layout->addWidget(enable);

    auto* parameters = AddGroup<QGridLayout>(*layout, u"Light Parameters"_s);
    AddSlider(*parameters, {"ambient", u"Ambient"_s, 0, 100, 10, Getter(look.ambient), Setter(look.ambient), true});
    AddSlider(*parameters, {"specular", u"Specular"_s, 0, 50, 5, Getter(look.specular), Setter(look.specular), true});
    AddSlider(*parameters,
              {"shininess", u"Shininess"_s, 0, 100, 10, Getter(look.shininess), Setter(look.shininess), true});

    auto* position = AddGroup<QGridLayout>(*layout, u"Light Position"_s);
    const HeightField& field = m_surface->Field();
    const auto add = [&](const char* name, const QString& label, int max, float& value) {
        AddSlider(*position, {name, label, 0, max, max / 10, Getter(value), Setter(value)});
    };
    add("lightX", u"X"_s, field.Width(), look.light[0]);
    add("lightY", u"Y"_s, 2 * field.MaxLuminance(), look.light[1]);
    add("lightZ", u"Z"_s, field.Height(), look.light[2]);

    m_syncs.push_back([=, &look] {
        enable->setEnabled(look.trueColor);
        parameters->parentWidget()->setEnabled(look.lighting);
        position->parentWidget()->setEnabled(look.lighting);
    });
    layout->addStretch();
    glossan_dialog(page, "IDD_LIGHTING");
    return page;
}

// The plot keeps its size: the dialog grows by the pages.
void C3DDlg::OnExpand(QWidget* pages, QPushButton* button)
{
    const bool expand = pages->isHidden();
    const int more = pages->sizeHint().width() + layout()->spacing(), wanted = width() + (expand ? more : -more);
    button->setText(expand ? u"<<"_s : u">>"_s);
    pages->setVisible(expand);
    layout()->activate();
    if (!isMaximized()) resize(wanted, height());
}

void C3DDlg::OnEnableLight(bool on)
{
    m_profile.Set(kEnableLight, on);
    m_surface->look.lighting = on;
}

void C3DDlg::SyncControls()
{
    m_surface->look.filled = m_polygon && m_surface->look.mode != SurfaceRenderMode::Line;
    for (const auto& sync : m_syncs)
        sync();
    m_surface->Redraw();
}
