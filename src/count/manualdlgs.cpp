#include "count/manualdlgs.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kSize{"CountManual", "size", 3, 1, 7};
constexpr IntSetting kShape{"CountManual", "shape", 0, 0, 6};
constexpr IntSetting kMarkZoom{"ManualCountExport", "zoom", 100, 25, 400};
constexpr IntSetting kMarkWeight{"ManualCountExport", "weight", 1, 0, 2};

QIcon ShapeIcon(ManualMarkShape shape, const QWidget& widget)
{
    constexpr int kSide = 16;
    QIcon icon;
    for (const auto& [mode, role] :
         {std::pair(QIcon::Normal, QPalette::Text), {QIcon::Selected, QPalette::HighlightedText}}) {
        QPixmap pixmap(QSize(kSide, kSide) * widget.devicePixelRatioF());
        pixmap.setDevicePixelRatio(widget.devicePixelRatioF());
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        DrawShape(painter, shape, {kSide / 2, kSide / 2}, kSide / 4, widget.palette().color(role));
        painter.end();
        icon.addPixmap(pixmap, mode);
    }
    return icon;
}

} // namespace

CCountManualAddDlg::CCountManualAddDlg(QWidget* parent, Profile& profile, const QColor& defaultColor)
    : QDialog(parent), m_defaultColor(defaultColor), m_name(new QLineEdit), m_color(new CColorButton)
{
    setWindowTitle(u"Add"_s);
    m_color->SetAutomatic(defaultColor);
    m_color->SetColorPalette(CountColorPopupColors());
    auto* settings = new SettingControls(profile, this);
    m_size = settings->MakeList(
        TextsOf({"ids_smallest", "ids_smaller", "ids_small", "ids_medium", "ids_large", "ids_larger", "ids_largest"}),
        kSize);
    // Only the figures are seen; their names are for screen readers.
    m_shape = settings->MakeList(QStringList(kShape.max + 1), kShape);
    for (int index = 0;
         const char* name : {"Square", "Circle", "Triangle0", "Triangle1", "Triangle2", "Triangle3", "Diamond"}) {
        m_shape->setItemIcon(index, ShapeIcon(ManualMarkShape(index), *this));
        m_shape->setItemData(index++, QLatin1String(name), Qt::AccessibleTextRole);
    }

    auto* form = new QFormLayout(this);
    form->addRow(u"&Type:"_s, m_name);
    form->addRow(u"Co&lor:"_s, m_color);
    form->addRow(u"&Size:"_s, m_size);
    form->addRow(u"S&hape:"_s, m_shape);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_COUNT_MANUAL_ADD");
}

CountManualClass CCountManualAddDlg::Class() const
{
    return {m_name->text(), m_color->Color().value_or(m_defaultColor).rgb(), uint8_t(m_size->currentIndex() + 1),
            ManualMarkShape(m_shape->currentIndex())};
}

CManualCountExportDlg::CManualCountExportDlg(QWidget* parent, Profile& profile, int imageHeight)
    : CExportOptionsDlg(parent, profile, Sizes{kMarkZoom, kMarkWeight, int(imageHeight * 100LL / 1024), true})
{
}
