/*
 * Implements what the category dialogs share, and the plain dialog for the methods without
 * parameters of their own. The dialog edits its own copy of the category, while the name lives in
 * the line edit until Category() joins the two. During its life it holds the image's
 * CountPickLayer in a mode other than Off, and the handler of finished undoes this, ends the
 * preview and deletes the dialog. A derived constructor adds its own rows first and then calls
 * AddCommonRows.
 */
#include "count/methoddlg.h"

#include "count/colorcubedlg.h"
#include "count/histogramdlg.h"
#include "count/optiondlgs.h"
#include "count/picklayer.h"
#include "measure/objects/look.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

// Only the histogram dialog needs to know whether the category is new. Methods without a case of
// their own end in the plain dialog.
CCountMethodDlg* CCountMethodDlg::Make(QWidget* parent, CountLayer& layer, CountCategory category, bool isNew)
{
    switch (category.param.method) {
    case CountMethod::RgbHistogram:
    case CountMethod::HsvHistogram:
        return new CCountHistogramDlg(parent, layer, std::move(category), isNew);
    case CountMethod::ColorCube:
        return new CCountColorCubeDlg(parent, layer, std::move(category));
    default:
        return new CCountOtsuDlg(parent, layer, std::move(category));
    }
}

CCountMethodDlg::CCountMethodDlg(QWidget* parent, CountLayer& layer, CountCategory category, const char* section)
    : QDialog(parent), m_layer(layer), m_profile(layer.GetCounting().services.profile), m_category(std::move(category)),
      m_layout(new QVBoxLayout(this)), m_section(section), m_name(new QLineEdit(m_category.name))
{
    // A category that was switched off comes back switched on once it has been through a dialog.
    m_category.param.enable = true;
    m_name->setObjectName(u"category"_s);
    // The view must already have a CountPickLayer, as the result is used unchecked.
    auto* picker = layer.View().FindLayer<CountPickLayer>();
    picker->SetMode(CountPickLayer::Mode::Blocking);
    // This runs for OK and Cancel alike. The signals of the picker and the view are cut first, so
    // no click or pointer move reaches the dialog between here and its deletion. That is deferred,
    // since the dialog is still emitting the signal.
    connect(this, &QDialog::finished, picker, [this, picker] {
        picker->SetMode(CountPickLayer::Mode::Off);
        picker->disconnect(this);
        m_layer.View().disconnect(this);
        m_layer.EndPreview();
        deleteLater();
    });
}

// m_ok is null until this has run, so a derived constructor can't use the button earlier.
void CCountMethodDlg::AddCommonRows(const char* dialog, const CountPresetKind& kind, CountPresetHooks hooks)
{
    auto* form = new QFormLayout;
    form->addRow(u"Ca&tegory:"_s, m_name);
    m_layout->addLayout(form);
    auto* last = new QHBoxLayout;
    m_layout->addLayout(last);
    AddButton(*last, "options", u"Opt&ions..."_s, [this] { OnOptions(); });
    hooks.proposeName = [this] { return Category().name; };
    last->addWidget(new CCountPreset(kind, m_profile, std::move(hooks)));
    QDialogButtonBox* buttons = MakeOkCancel(this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    last->addWidget(buttons);
    glossan_dialog(this, dialog);
}

// The name in m_category is only the one the dialog started with; the current one is in the line
// edit. Callers that need the name must come through here.
CountCategory CCountMethodDlg::Category() const
{
    CountCategory category = m_category;
    category.name = m_name->text().trimmed();
    return category;
}

// The method and its parameters stay as they are; a derived dialog has to take those from the
// preset itself.
void CCountMethodDlg::TakeOver(const CountCategory& preset)
{
    m_name->setText(preset.name);
    m_category.color = preset.color;
    m_category.filter = preset.filter;
}

void CCountMethodDlg::Preview()
{
    m_layer.RunSegmentation(Category());
}

// Calls show at once without a pixel, to put the display in its empty state, and then on each
// pointer move. It also gets none while the pointer has no position or the layer has no session.
void CCountMethodDlg::OnPointer(std::function<void(std::optional<QPoint>)> show)
{
    m_layer.View().FindLayer<CountPickLayer>()->SetMode(CountPickLayer::Mode::Picking);
    show(std::nullopt);
    connect(&m_layer.View(), &CScopeView::PointerMoved, this, [this, show](std::optional<QPointF> point) {
        show(point && m_layer.HasSession() ? std::optional(PixelOf(*point)) : std::nullopt);
    });
}

void CCountMethodDlg::OnOptions()
{
    // The name in this copy may be out of date, which does no harm: Category() replaces it with
    // the text of the line edit.
    CCountOptionDlg dialog(this, m_layer.GetCounting(), m_category);
    if (dialog.exec() != QDialog::Accepted) return;
    m_category = dialog.Category();
    OnOptionsChanged();
}

// The colour is stored under the section of this kind of dialog, so each kind keeps its own. The
// base call comes last because it emits finished, which starts the teardown.
void CCountMethodDlg::accept()
{
    m_profile.Set(IntSetting{m_section, "zcolor"}, int(ToColorRef(m_category.color)));
    QDialog::accept();
}

CCountOtsuDlg::CCountOtsuDlg(QWidget* parent, CountLayer& layer, CountCategory category)
    : CCountMethodDlg(parent, layer, std::move(category), "CountOtsuDlg")
{
    AddCommonRows("IDD_COUNT_COLORCUBE", kOtsuPresets,
                  {[this] { return CountOtsuSave{Category()}.ToJson().Dump(); },
                   [this](const QByteArray& data) { TakeOver(ReadPreset<CountOtsuSave>(data).category); }});
    // The parameter has been moved into the base class by now, so the method has to come from
    // m_category.
    const CountMethod method = m_category.param.method;
    setWindowTitle(glossan_string(method == CountMethod::OtsuDark     ? "ids_ocsd"
                                  : method == CountMethod::OtsuBright ? "ids_ocsb"
                                                                      : "ids_ocws"));
}
