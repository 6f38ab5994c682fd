#include "app/gridpage.h"

#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QComboBox>
#include <QFormLayout>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {
// Shows some lines of the grid as they will look, over light and dark as in an image.
class Sample : public QWidget {
public:
    explicit Sample(std::function<QPen()> pen) : m_pen(std::move(pen))
    {
        setMinimumSize(fontMetrics().height() * 16, fontMetrics().height() * 8);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        QLinearGradient ground(rect().topLeft(), rect().bottomRight());
        ground.setColorAt(0, QColor(230, 230, 230));
        ground.setColorAt(1, QColor(50, 50, 50));
        painter.fillRect(rect(), ground);
        painter.setPen(m_pen());
        const int distance = fontMetrics().height() * 2;
        for (int x = distance; x < width(); x += distance)
            painter.drawLine(x, 0, x, height());
        for (int y = distance; y < height(); y += distance)
            painter.drawLine(0, y, width(), y);
    }

private:
    std::function<QPen()> m_pen;
};

QColor FromSetting(int color)
{
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

int ToSetting(const QColor& color)
{
    return color.red() | color.green() << 8 | color.blue() << 16;
}
} // namespace

CGridPage::CGridPage(Shell& shell)
    : m_shell(shell), m_color(new CColorButton), m_style(new QComboBox), m_width(new QComboBox)
{
    const Profile& profile = shell.GetServices().profile;
    m_color->SetAutomatic(FromSetting(ViewSettings::kGridColor.defaultValue));
    m_color->SetColor(FromSetting(profile.Get(ViewSettings::kGridColor)));
    m_style->addItems(TextsOf({"ids_linestylesolid", "ids_linestyledash", "ids_linestyledot", "ids_linestyledashdot"}));
    m_style->setCurrentIndex(profile.Get(ViewSettings::kGridStyle));
    for (int width : {0, 2, 3}) // 0 is one pixel as well
        m_width->addItem(glossan_string("ids_pixelwidth", {QString::number(std::max(1, width))}), width);
    m_width->setCurrentIndex(std::max(0, m_width->findData(profile.Get(ViewSettings::kGridPixel))));

    auto* sample = new Sample([this] { return Pen(); });
    auto* form = new QFormLayout(this);
    form->addRow(u"&Color:"_s, m_color);
    form->addRow(u"&Line style:"_s, m_style);
    form->addRow(u"Line &width:"_s, m_width);
    form->addRow(sample);
    glossan_dialog(this, "IDD_GRIDPAGE");

    const auto changed = [this, sample] {
        sample->update();
        emit Modified();
    };
    connect(m_color, &CColorButton::Changed, this, changed);
    connect(m_style, &QComboBox::currentIndexChanged, this, changed);
    connect(m_width, &QComboBox::currentIndexChanged, this, changed);
}

QPen CGridPage::Pen() const
{
    constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine};
    const QColor color = m_color->Color().value_or(FromSetting(ViewSettings::kGridColor.defaultValue));
    return QPen(color, std::max(1, m_width->currentData().toInt()), kStyles[m_style->currentIndex()], Qt::FlatCap);
}

void CGridPage::Apply()
{
    Profile& profile = m_shell.GetServices().profile;
    profile.Set(ViewSettings::kGridColor, ToSetting(Pen().color()));
    profile.Set(ViewSettings::kGridStyle, m_style->currentIndex());
    profile.Set(ViewSettings::kGridPixel, m_width->currentData().toInt());
    for (ChildWindow* window : m_shell.Windows()) // a frozen or paused video too
        if (const CScopeView* view = window->View()) view->viewport()->update();
}
