#include "app/panetabs.h"

#include <QChildEvent>
#include <QMainWindow>
#include <QProxyStyle>
#include <QTabBar>

namespace {

class PaneTabStyle : public QProxyStyle {
public:
    PaneTabStyle() : QProxyStyle(QStringLiteral("Fusion")) {} // which follows any palette

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        constexpr int kLeastMargins = 6;
        const int usual = QProxyStyle::pixelMetric(metric, option, widget);
        const auto* bar = qobject_cast<const QTabBar*>(widget);
        if (metric != PM_TabBarTabHSpace || !bar || bar->count() == 0) return usual;
        int room = bar->width();
        for (int tab = 0; tab < bar->count(); ++tab)
            room -= bar->fontMetrics().size(Qt::TextShowMnemonic, bar->tabText(tab)).width();
        return std::min(std::max(room / bar->count(), kLeastMargins), usual);
    }
};

// The window makes its tab bars when it needs them.
class PaneTabWatch : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::ChildPolished) return false;
        auto* bar = qobject_cast<QTabBar*>(static_cast<QChildEvent*>(event)->child());
        if (!bar || bar->testAttribute(Qt::WA_SetStyle)) return false;
        auto* style = new PaneTabStyle;
        style->setParent(bar);
        bar->setStyle(style);
        return false;
    }
};

} // namespace

void FitPaneTabs(QMainWindow& window)
{
    window.installEventFilter(new PaneTabWatch(&window));
}
