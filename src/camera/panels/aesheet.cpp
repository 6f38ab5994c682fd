#include "camera/panels/aesheet.h"

#include "camera/optionspanel.h"
#include "camera/panels/percentchoice.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QTabWidget>
#include <QVBoxLayout>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
class Page : public COptionsPanel {
public:
    using COptionsPanel::AddChoice, COptionsPanel::AddValue, COptionsPanel::COptionsPanel, COptionsPanel::SetShown;

    void AddPercentChoice(const PercentModes& modes)
    {
        auto* choice = new CPercentChoice(Camera(), GetShell().GetServices().profile, modes);
        AddWidget(modes.option, choice, [choice] { choice->ShowValue(); });
    }
    void AddNote(const QString& text)
    {
        auto* note = new QLabel(text);
        note->setWordWrap(true);
        Layout()->addWidget(note);
    }
    void AddStretch() { Layout()->addStretch(); }
    Unit Gains() const { return GainUnit(GetShell().GetServices().profile); }
};

void AddPolicy(Page& page)
{
    page.AddChoice(AutoExposurePolicy,
                   {{0, glossan_string("ids_ae0")},
                    {1, u"%1 (%2)"_s.arg(glossan_string("ids_ae1"), glossan_string("ids_default"))},
                    {2, glossan_string("ids_ae2")},
                    {3, glossan_string("ids_ae3")}},
                   Qt::Vertical);
}

void AddRange(Page& page)
{
    page.AddValue(AutoExposureMaxTime, glossan_string("ids_aeexpmax") + u':', Unit::Time);
    page.AddValue(AutoExposureMaxGain, glossan_string("ids_aegainmax") + u':', page.Gains());
    page.AddValue(AutoExposureThreshold, u"Threshold:"_s);
}

void AddPeak(Page& page)
{
    page.AddPercentChoice({AutoExposurePeak, {u"Disable"_s, u"Enable"_s}, 1, {"Settings", "AePercent", 1, 1, 99}});
    page.AddNote(glossan_string("ids_aeotip"));
}

void AddDamping(Page& page)
{
    page.AddValue(AutoExposureTimeDamping, u"Exposure Time:"_s, Unit::Percent);
    page.AddValue(AutoExposureGainDamping, u"Gain:"_s, Unit::Percent);
    page.AddNote(glossan_string("ids_aedtip"));
}

void AddOverExposure(Page& page)
{
    page.AddPercentChoice(
        {OverExposurePolicy, {u"Minimum"_s, u"Ratio"_s, u"Percent"_s}, 10, {"Settings", "OverPolicy", 50, 2, 100}});
    page.AddNote(glossan_string("ids_aeovertip", {glossan_string("ids_mul")}));
}

struct PageRow {
    const char* title; // "ids_" key
    std::vector<CameraOptionCode> options;
    void (*fill)(Page&);
    bool isAdvanced = false;

    bool Fits(const LiveCamera& camera) const
    {
        return std::ranges::any_of(options, [&](CameraOptionCode option) { return camera.Range(option).has_value(); });
    }
};

const std::vector<PageRow>& Pages()
{
    static const std::vector<PageRow> rows{
        {"ids_policy", {AutoExposurePolicy}, AddPolicy},
        {"ids_range", {AutoExposureMaxTime, AutoExposureMaxGain, AutoExposureThreshold}, AddRange},
        {"ids_peak", {AutoExposurePeak}, AddPeak},
        {"ids_damp", {AutoExposureTimeDamping, AutoExposureGainDamping}, AddDamping, true},
        {"ids_overexpo", {OverExposurePolicy}, AddOverExposure, true},
    };
    return rows;
}
} // namespace

CAeSheet::CAeSheet(Shell& shell, LiveCamera& camera, QWidget* parent) : QDialog(parent), m_camera(camera)
{
    setWindowTitle(glossan_string("ids_aeo"));
    auto* layout = new QVBoxLayout(this);
    m_tabs = new QTabWidget(this);
    m_tabs->setTabBarAutoHide(true);
    const bool isSheet = shell.GetServices().profile.Get(CaptureSettings::kAeSheet);
    for (const PageRow& row : Pages()) {
        if (!row.Fits(camera) || (row.isAdvanced && !isSheet)) continue;
        for (CameraOptionCode option : row.options)
            m_before[option] = camera.Get(option);
        auto* page = new Page(shell, camera);
        row.fill(*page);
        page->AddStretch();
        for (CameraOptionCode option : row.options)
            if (!camera.Range(option)) page->SetShown(option, false);
        page->UpdateFromCamera();
        connect(&camera, &LiveCamera::OptionChanged, page, &Page::OnOptionChanged);
        if (isSheet) {
            m_tabs->addTab(page, glossan_string(row.title));
        } else {
            auto* group = new QGroupBox(glossan_string(row.title));
            (new QVBoxLayout(group))->addWidget(page);
            layout->addWidget(group);
        }
    }
    layout->addWidget(m_tabs);
    m_tabs->setVisible(isSheet);

    for (CValueRow* row : findChildren<CValueRow*>())
        row->KeepInvalidInput();

    QDialogButtonBox* buttons = MakeOkCancel(this);
    connect(buttons->addButton(u"Defaults"_s, QDialogButtonBox::ResetRole), &QPushButton::clicked, this,
            [this] { Guarded([this] { PutDefaults(); }); });
    layout->addWidget(buttons);
    connect(&camera, &LiveCamera::Closed, this, &QDialog::reject);
    glossan_dialog(this, "IDD_AEOPTION");
    setMinimumWidth(fontMetrics().averageCharWidth() * 60);
}

void CAeSheet::PutDefaults()
{
    for (const auto& [option, value] : m_before)
        if (const auto range = m_camera.Range(option)) m_camera.Put(option, range->defaultValue);
}

void CAeSheet::accept()
{
    Guarded([this] {
        for (CValueRow* row : findChildren<CValueRow*>()) {
            try {
                row->Commit();
            } catch (const Failure&) {
                if (m_tabs->isAncestorOf(row)) m_tabs->setCurrentWidget(row->parentWidget());
                throw;
            }
        }
        QDialog::accept();
    });
}

void CAeSheet::reject()
{
    for (const auto& [option, value] : m_before)
        m_camera.Put(option, value);
    QDialog::reject();
}
