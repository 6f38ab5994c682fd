#include "measure/calibration/calibratedlg.h"

#include "base/text.h"
#include "measure/calibration/calibrate.h"
#include "measure/calibration/unitcombo.h"
#include "platform/glossan/glossan.h"
#include "view/save/saverun.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/numedit.h"

#include <QActionGroup>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLocale>
#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kUnit{"Settings", "Man2DlgCombo", 4, 1}; // the last one used, as its place among the units

IntSetting EndPointSetting()
{
    return {"Settings", "EndPoint", QLocale::system().territory() == QLocale::China ? 1 : 0, 0, 1};
}

// A stage micrometer with the line laid across it.
QLabel* MakeIllustration(int height)
{
    auto* picture = new QLabel;
    picture->setObjectName(u"illustration"_s);
    picture->setPixmap(ProgramIcon("calibration-example").pixmap(height * 4 / 3, height));
    return picture;
}

} // namespace

CCalibrateDlg::CCalibrateDlg(Shell& shell, CScopeView& view, const UnitTable& units, CalibrationTarget target)
    : QDialog(shell.Window()), m_shell(shell), m_view(view), m_units(units), m_profile(shell.GetServices().profile),
      m_target(std::move(target)), m_layer(view.AddLayer<CalibrationLayer>(view)),
      m_magnification(MakeMagnificationCombo(m_target.name)), m_length(MakeRealNumberEdit()),
      m_unit(new CUnitCombo(units)), m_pixels(new QLabel), m_resolution(new QLabel),
      m_endPoint(new QPushButton(u"End Point"_s)), m_apply(new QPushButton(u"&Apply"_s))
{
    setWindowTitle(u"Calibrate"_s);
    setAttribute(Qt::WA_DeleteOnClose);
    AddRows();
    AddEndPointMenu();
    glossan_dialog(this, "IDD_CALIBRATE");

    connect(&view.Source(), &ImageSource::Closed, this, &QObject::deleteLater);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CCalibrateDlg::UpdateResolution);
    connect(m_layer, &CalibrationLayer::LineChanged, this, &CCalibrateDlg::UpdateResolution);
    connect(m_layer, &CalibrationLayer::Placed, this, [this] { // what is typed next is its length
        activateWindow();
        m_length->setFocus();
        m_length->selectAll();
    });
    connect(m_length, &CNumEdit::TextEdited, this, &CCalibrateDlg::UpdateResolution);
    connect(m_unit, &QComboBox::currentIndexChanged, this, &CCalibrateDlg::UpdateResolution);
    connect(m_magnification, &QComboBox::editTextChanged, this, &CCalibrateDlg::UpdateResolution);
    connect(m_apply, &QPushButton::clicked, this, &CCalibrateDlg::OnApply);
    UpdateResolution();
}

CCalibrateDlg::~CCalibrateDlg()
{
    if (m_layer) m_view.RemoveLayer(m_layer);
}

void CCalibrateDlg::AddRows()
{
    auto* grid = new QGridLayout(this);
    auto* form = new QFormLayout;
    grid->addLayout(form, 0, 0);
    grid->addWidget(MakeIllustration(fontMetrics().height() * 9), 0, 1);
    auto* hint = new QLabel(u"Put the ends of the red line on two marks of a known distance, such as those of a stage "
                            "micrometer."_s);
    hint->setWordWrap(true);
    form->addRow(hint);

    m_magnification->setEnabled(m_target.name.isEmpty());
    form->addRow(u"&Magnification:"_s, m_magnification);
    auto* length = new QHBoxLayout;
    length->addWidget(m_length, 1);
    length->addWidget(m_unit, 1);
    auto* label = new QLabel(u"Actual &Length:"_s);
    label->setBuddy(m_length);
    form->addRow(label, length);
    const int unit = m_units.currentUnit > 0 ? m_units.currentUnit : m_profile.Get(kUnit);
    m_unit->setCurrentIndex(std::min(unit, m_unit->count()) - 1);
    for (QLabel* result : {m_pixels, m_resolution})
        result->setTextInteractionFlags(Qt::TextSelectableByMouse);
    form->addRow(u"Pixel:"_s, m_pixels);
    form->addRow(u"Resolution:"_s, m_resolution);

    QDialogButtonBox* buttons = MakeOkCancel(this);
    buttons->addButton(m_endPoint, QDialogButtonBox::ResetRole);
    buttons->addButton(m_apply, QDialogButtonBox::ApplyRole);
    m_apply->setVisible(Still());
    m_ok = buttons->button(QDialogButtonBox::Ok);
    grid->addWidget(buttons, 1, 0, 1, 2);
}

void CCalibrateDlg::AddEndPointMenu()
{
    auto* menu = new QMenu(m_endPoint);
    auto* styles = new QActionGroup(menu);
    const auto current = EndPointStyle(m_profile.Get(EndPointSetting()));
    for (const auto& [style, text] :
         {std::pair(EndPointStyle::Normal, u"&Normal"_s), {EndPointStyle::H, u"&H Style"_s}}) {
        QAction* action = menu->addAction(text, this, [this, style] { OnEndPoint(style); });
        action->setCheckable(true);
        action->setChecked(style == current);
        styles->addAction(action);
    }
    glossan_menu(menu);
    m_endPoint->setMenu(menu);
    m_layer->SetStyle(current);
}

void CCalibrateDlg::OnEndPoint(EndPointStyle style)
{
    m_profile.Set(EndPointSetting(), int(style));
    m_layer->SetStyle(style);
}

// The live image takes its scale from the calibration in force, players have none.
StillImage* CCalibrateDlg::Still() const
{
    return DocumentOf(m_view);
}

CCalibrateDlg::Resolution CCalibrateDlg::ComputeResolution() const
{
    double length = 0;
    if (m_shell.GetFrontView().Get() != &m_view || !m_unit->Unit() || !TextToNumber(m_length->text(), &length))
        return {};
    if (m_layer->Line().isNull() && length > 0) return {0, "ids_calibratedlgtoobig"}; // the length is, for no pixels
    const double resolution = m_layer->Line().length() / length * m_unit->Unit()->factor;
    const char* error = ResolutionError(resolution);
    return {error ? 0 : resolution, error};
}

void CCalibrateDlg::UpdateResolution()
{
    if (!m_layer) return;
    const Resolution resolution = ComputeResolution();
    m_pixels->setText(NumberToText(m_layer->Line().length(), 3));
    if (resolution.value > 0)
        m_resolution->setText(m_units.FormatNumber(resolution.value) + u" "_s + glossan_string("ids_pixelpermeter"));
    else
        m_resolution->setText(resolution.error ? glossan_string(resolution.error) : QString());
    m_ok->setEnabled(resolution.value > 0 && !m_magnification->currentText().trimmed().isEmpty());
    m_apply->setEnabled(resolution.value > 0);

    m_layer->SetLabel(FormatResult());
    if (m_unit->Unit()) m_profile.Set(kUnit, m_unit->Index());
}

QString CCalibrateDlg::FormatResult() const
{
    double length = 0;
    TextToNumber(m_length->text(), &length);
    if (!m_unit->Unit()) return {};
    return JoinNumbers({m_pixels->text() + u' ' + glossan_string("ids_calibratedlgpixels"),
                        NumberToText(length, 3) + u' ' + m_unit->Unit()->abbreviation});
}

void CCalibrateDlg::OnApply()
{
    if (const Resolution resolution = ComputeResolution(); resolution.value > 0 && Still())
        Still()->SetCalibrationScale(resolution.value);
}

void CCalibrateDlg::accept()
{
    Guarded([this] {
        const Resolution resolution = ComputeResolution();
        if (resolution.value <= 0) return m_length->setFocus();
        m_magnification->setFocus(); // most errors concern the name
        m_magnification->lineEdit()->selectAll();
        const QString name =
            m_target.name.isEmpty() ? GetMagnificationName(m_magnification->currentText()) : m_target.name;
        if (name.isEmpty() || (m_target.name.isEmpty() && name.size() > MagnificationEntry::kMaxNameLength))
            throw Failure("ids_calibratedlgmagnification");
        m_target.store({name, resolution.value * m_view.Source().SensorRatio(), m_unit->Unit()->abbreviation});
        OnApply();
        QDialog::accept();
    });
}
