/*
 * Two preference pages for the marker, one for its figure and one for its texts. Each reads its
 * settings from the profile when it is built, and ties every control to a field by reference. A
 * change writes the field, updates which controls can be used, and emits Modified; the profile
 * gets the settings in Apply. The shared helpers also add each control as a row, so the order of
 * the calls is the order on the page.
 */
#include "capture/overlay/markerpages.h"

#include "base/services.h"
#include "capture/overlay/markerfigure.h"
#include "capture/overlay/textoverlay.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDateTime>
#include <QFormLayout>
#include <QLabel>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

// The labels of the sizes that a kind of marker has.
constexpr const char* kSizeLabels[][4] = {
    {},
    {"ids_markercrosswidth", "ids_markercrossheight"},
    {"ids_markerrectwidth", "ids_markerrectheight"},
    {"ids_markerradius"},
    {"ids_markercrosswidth", "ids_markercrossheight", "ids_markerrectwidth", "ids_markerrectheight"},
    {"ids_markercrosswidth", "ids_markercrossheight", "ids_markerradius"},
};

constexpr std::initializer_list<const char*> kFontSizes{"ids_smallest", "ids_smaller", "ids_small",  "ids_medium",
                                                        "ids_large",    "ids_larger",  "ids_largest"};

QPixmap MarkerIcon(const MarkerGeometry& marker)
{
    // A fixed distance, so that the icon shows a graduation whatever the real scale is.
    constexpr double kTick = 4;
    QPixmap icon(128, 96);
    icon.fill(Qt::darkGray);
    QPainter painter(&icon);
    PaintMarker(painter, marker, icon.size(), kTick);
    return icon;
}

} // namespace

CMarkerPage::CMarkerPage(Profile& profile) : m_profile(profile), m_form(new QFormLayout(this))
{
    m_form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    m_form->setRowWrapPolicy(QFormLayout::WrapLongRows); // the dates are long
}

void CMarkerPage::OnChanged()
{
    // Comes first, so that whoever receives the signal finds the controls up to date.
    UpdateControls();
    emit Modified();
}

// The handler keeps a reference to value, which must therefore live as long as the box; the pages
// pass fields of their own. Items are numbered upwards from first, so the keys must stand in the
// order of the enum's values.
template <class Value>
QComboBox* CMarkerPage::AddChoice(const char* name, const QString& label, Value& value,
                                  std::initializer_list<const char*> keys, int first)
{
    auto* box = new QComboBox;
    box->setObjectName(QLatin1String(name));
    for (const char* key : keys)
        box->addItem(glossan_string(key), first++);
    // A value that isn't among the items gives -1, which leaves the box without a selection;
    // AddDateFormats selects again for that reason.
    box->setCurrentIndex(box->findData(int(value)));
    // activated reports choices of the user, so selecting an item in code doesn't write the field.
    connect(box, &QComboBox::activated, this, [this, box, &value](int index) {
        value = Value(box->itemData(index).toInt());
        OnChanged();
    });
    m_form->addRow(label, box);
    return box;
}

QCheckBox* CMarkerPage::AddCheck(const char* name, const QString& label, bool& value)
{
    auto* box = new QCheckBox(label);
    box->setObjectName(QLatin1String(name));
    // Set before the handler is connected. Otherwise it would call UpdateControls while the page
    // is still being built and later controls don't exist.
    box->setChecked(value);
    connect(box, &QCheckBox::toggled, this, [this, &value](bool on) {
        value = on;
        OnChanged();
    });
    m_form->addRow(box);
    return box;
}

CColorButton* CMarkerPage::AddColor(const QString& label, QRgb& value, QRgb automatic)
{
    auto* button = new CColorButton;
    button->SetAutomatic(QColor(automatic));
    // Automatic has no mark of its own in the field: it is the automatic colour itself. Picking
    // that same colour by hand therefore shows as automatic when the page is built again.
    button->SetColor(value == automatic ? std::nullopt : std::optional(QColor(value)));
    connect(button, &CColorButton::Changed, this, [this, button, &value, automatic] {
        value = button->Color().value_or(QColor(automatic)).rgb();
        OnChanged();
    });
    m_form->addRow(label, button);
    return button;
}

CNumEdit* CMarkerPage::AddNumber(const char* name, const QString& label, int& value, int min, int max, int factor)
{
    auto* edit = new CNumEdit(min, max);
    edit->setObjectName(QLatin1String(name));
    // The factor also selects the unit: 1 is for percentages, others for angles.
    edit->SetSuffix(factor == 1 ? u"%"_s : u"°"_s);
    // The field holds the number times the factor: with 1000, a rotation of 90000 shows as 90, and
    // is multiplied again when it changes.
    edit->SetValue(value / factor);
    // Typing is reported at once, though the field isn't written until ValueChanged.
    connect(edit, &CNumEdit::TextEdited, this, &CPreferencePage::Modified);
    connect(edit, &CNumEdit::ValueChanged, this, [this, &value, factor](double number) {
        value = qRound(number) * factor;
        OnChanged();
    });
    m_form->addRow(label, edit);
    return edit;
}

CMarkerGeoPage::CMarkerGeoPage(Profile& profile)
    : CMarkerPage(profile), m_marker(marker_get_geo(profile)), m_icon(new QLabel)
{
    // The order must match MarkerKind and the rows of kSizeLabels, as the number of the item
    // selects the row.
    AddChoice("kind", u"&Type:"_s, m_marker.kind,
              {"ids_marker", "ids_markercross", "ids_rect", "ids_markercircle", "ids_markercr", "ids_markercc"});
    m_form->addRow(QString(), m_icon);
    // A blank and not an empty string: for an empty one the form makes no label, and
    // UpdateControls would have none to set the text of.
    const QString named = u" "_s; // by the kind
    m_sizes = {AddNumber("size1", named, m_marker.size1, 1, 100), AddNumber("size2", named, m_marker.size2, 1, 100),
               AddNumber("size3", named, m_marker.size3, 1, 100), AddNumber("size4", named, m_marker.size4, 1, 100)};
    m_x = AddNumber("x", glossan_string("ids_markerx"), m_marker.xOffset, -50, 50);
    m_y = AddNumber("y", glossan_string("ids_markery"), m_marker.yOffset, -50, 50);
    m_rotation = AddNumber("rotation", u"&Rotation:"_s, m_marker.rotation, 0, 360, 1000);
    m_color = AddColor(u"Co&lor:"_s, m_marker.color, MarkerGeometry::kAutomaticColor);
    m_graduated = AddCheck("graduated", u"Show &graduated scale"_s, m_marker.graduated);
    glossan_dialog(this, "IDD_MARKERGEO");
    m_icon->setPixmap(MarkerIcon(m_marker));
    // Measured while no row is hidden yet and the icon has its picture, so it must stay before
    // UpdateControls.
    setMinimumHeight(sizeHint().height()); // room for the kind with the most rows
    // The handlers call this after a change; the first state has to be set here.
    CMarkerGeoPage::UpdateControls();
}

void CMarkerGeoPage::UpdateControls()
{
    const bool any = m_marker.kind != MarkerKind::None;
    // The edits run parallel to the columns of kSizeLabels. A column without a label is null and
    // hides its row: a cross with a circle shows three sizes, a circle one.
    for (size_t index = 0; CNumEdit * edit : m_sizes) {
        const char* key = kSizeLabels[int(m_marker.kind)][index++];
        // The cast holds because the rows were added with a text, for which the form makes a
        // QLabel.
        if (key) static_cast<QLabel*>(m_form->labelForField(edit))->setText(glossan_string(key));
        m_form->setRowVisible(edit, key != nullptr);
    }
    m_icon->setPixmap(MarkerIcon(m_marker));
    m_icon->setVisible(any);
    m_form->setRowVisible(m_x, any);
    m_form->setRowVisible(m_y, any);
    // A circle looks the same at any angle, and PaintMarker doesn't turn it.
    m_form->setRowVisible(m_rotation, any && m_marker.kind != MarkerKind::Circle);
    // These two are disabled and not hidden, so their rows stay in place.
    m_color->setEnabled(any);
    m_graduated->setEnabled(any);
}

void CMarkerGeoPage::Apply()
{
    marker_set_geo(m_profile, m_marker);
}

CMarkerTxtPage::CMarkerTxtPage(Services& services)
    : CMarkerPage(services.profile), m_text(marker_get_txt(services.profile))
{
    // Numbered from LeftTop on, so the four keys must follow the order of TextPosition.
    AddChoice("position", u"&Position:"_s, m_text.position,
              {"ids_lefttop", "ids_righttop", "ids_leftbottom", "ids_rightbottom"}, int(TextPosition::LeftTop));
    AddChoice("size", u"Font &size:"_s, m_text.fontSize, kFontSizes);
    AddChoice("weight", u"Font &weight:"_s, m_text.fontWeight,
              {"ids_fontweightnormal", "ids_fontweightbold", "ids_fontweightheavy"});
    AddChoice("background", u"&Background:"_s, m_text.background, {"ids_overlaybgtrans", "ids_black", "ids_white"});
    if (services.Astronomy()) {
        // The scale has no controls in this case, so it is switched off here, and Apply stores it
        // that way. m_ofScale stays empty.
        m_text.showScale = false;
    } else {
        AddCheck("scale", u"Show scale ba&r"_s, m_text.showScale);
        // The elements of a braced list are evaluated from left to right, which gives the rows
        // this order.
        m_ofScale = {AddCheck("magnification", u"Show &magnification"_s, m_text.showMagnification),
                     AddChoice("scalesize", u"Scale &font size:"_s, m_text.scaleFontSize, kFontSizes),
                     AddColor(u"Scale co&lor:"_s, m_text.scaleColor, MarkerText::kAutomaticScaleColor)};
    }
    AddDateFormats();
    m_dateColor = AddColor(u"Da&te color:"_s, m_text.dateColor, MarkerText::kAutomaticDateColor);
    AddCheck("clarity", u"Show clarit&y factor"_s, m_text.showClarity);
    m_clarityColor = AddColor(u"Clar&ity color:"_s, m_text.clarityColor, MarkerText::kAutomaticClarityColor);
    glossan_dialog(this, "IDD_MARKERTXT");
    CMarkerTxtPage::UpdateControls();
}

void CMarkerTxtPage::AddDateFormats()
{
    using enum DateFormat;
    // Starts with the entry for no date; the formats follow below with their own numbers, so their
    // order in the list is free.
    QComboBox* box = AddChoice("date", u"&Date and time:"_s, m_text.dateFormat, {"ids_overlaydatenone"});
    // Each entry carries a sample made from the time at which the page is built; it doesn't run
    // on.
    for (const auto& [key, format] : {std::pair("ids_overlaydateshort", Short),
                                      {"ids_overlaydatelong", Long},
                                      {"ids_overlaydatetshort", ShortWithTime},
                                      {"ids_overlaydatetlong", LongWithTime},
                                      {"ids_overlaydate1", IsoWithTime}})
        box->addItem(u"%1 (%2: %3)"_s.arg(glossan_string(key), glossan_string("ids_sample"),
                                          OverlayDateText(format, QDateTime::currentDateTime())),
                     int(format));
    // AddChoice made its selection before these formats were in the list, so one of them has to be
    // selected now.
    box->setCurrentIndex(box->findData(int(m_text.dateFormat)));
}

void CMarkerTxtPage::UpdateControls()
{
    // Does nothing when the page was built without the scale's controls.
    for (QWidget* control : m_ofScale)
        control->setEnabled(m_text.showScale);
    // The colours of the date and the clarity factor can be changed just while their text is
    // shown.
    m_dateColor->setEnabled(m_text.dateFormat != DateFormat::None);
    m_clarityColor->setEnabled(m_text.showClarity);
}

void CMarkerTxtPage::Apply()
{
    marker_set_txt(m_profile, m_text);
}
