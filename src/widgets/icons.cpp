#include "widgets/icons.h"

#include <QApplication>
#include <QEvent>
#include <QFile>
#include <QHash>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QStyle>
#include <QStyleOption>
#include <QSvgRenderer>
#include <QWidget>

using namespace Qt::StringLiterals;

bool IsDark(const QPalette& palette)
{
    return palette.color(QPalette::Window).lightness() < 128;
}

namespace {
// An icon of our own, drawn like those of the theme: lines of whole pixels on a grid of 22 or, in a second drawing, of
// 16, in the theme's dark grey, which turns into its white on dark windows.
class OwnIcon : public QIconEngine {
public:
    OwnIcon(QByteArray drawing, QByteArray small) : m_drawing(std::move(drawing)), m_small(std::move(small)) {}

    QIconEngine* clone() const override { return new OwnIcon(*this); }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override
    {
        if (size.isEmpty()) return {}; // tab bars ask for that
        QByteArray drawing = size.width() % 16 == 0 && !m_small.isEmpty() ? m_small : m_drawing;
        if (IsDark()) drawing.replace("#232629", "#fcfcfc");
        QPixmap pixmap(size);
        pixmap.fill(Qt::transparent);
        {
            QPainter painter(&pixmap);
            QSvgRenderer renderer(drawing);
            renderer.setAspectRatioMode(Qt::KeepAspectRatio);
            renderer.render(&painter, QRectF(QPointF(), size));
        }
        if (mode == QIcon::Normal) return pixmap;
        QStyleOption option;
        option.palette = QPalette();
        return QApplication::style()->generatedIconPixmap(mode, pixmap, &option);
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const double ratio = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * ratio).toSize(), mode, state));
    }

private:
    QByteArray m_drawing, m_small;
};

QByteArray OwnDrawing(const QString& name)
{
    QFile file(u":/icons/%1.svg"_s.arg(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Keeps the icon theme in step with the colours of the windows, also when the desktop turns dark meanwhile.
class ThemeChooser : public QObject {
public:
    ThemeChooser() : QObject(qApp)
    {
        // Without a desktop nobody tells Qt where themes lie.
        const QString shared = u"/usr/share/icons"_s;
        if (const QStringList paths = QIcon::themeSearchPaths(); !paths.contains(shared))
            QIcon::setThemeSearchPaths(paths + QStringList(shared));
        Choose();
        qApp->installEventFilter(this);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::ApplicationPaletteChange) Choose();
        return false;
    }

private:
    static void Choose() { QIcon::setThemeName(IsDark() ? u"breeze-dark"_s : u"breeze"_s); }
};
} // namespace

// Where the windows are turned round, the way back points to the right.
static QString Turned(const QString& name)
{
    static const QHash<QString, QString> kTurned{{u"go-previous"_s, u"go-next"_s},
                                                 {u"go-next"_s, u"go-previous"_s},
                                                 {u"go-first"_s, u"go-last"_s},
                                                 {u"go-last"_s, u"go-first"_s}};
    return QGuiApplication::isRightToLeft() ? kTurned.value(name, name) : name;
}

QIcon ProgramIcon(const char* name)
{
    [[maybe_unused]] static QObject* chooser = new ThemeChooser; // belongs to the application
    const QString file = Turned(QLatin1String(name));
    if (const QByteArray own = OwnDrawing(file); !own.isEmpty())
        return QIcon(new OwnIcon(own, OwnDrawing(file + u"-16"_s)));
    return QIcon::fromTheme(file);
}

QIcon ColorSwatch(const QColor& color, const QWidget& widget, QSize size)
{
    QPixmap pixmap(size * widget.devicePixelRatioF());
    pixmap.setDevicePixelRatio(widget.devicePixelRatioF());
    pixmap.fill(widget.palette().color(QPalette::Mid));
    QPainter(&pixmap).fillRect(QRect(QPoint(1, 1), size - QSize(2, 2)), color);
    QIcon swatch(pixmap);
    swatch.addPixmap(pixmap, QIcon::Selected); // else tinted
    return swatch;
}
