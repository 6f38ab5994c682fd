#include "camera/panelgroup.h"

#include "widgets/icons.h"

#include <QAccessibleWidget>
#include <QApplication>
#include <QPainter>
#include <QVBoxLayout>

namespace {
class Heading : public QAbstractButton {
public:
    Heading(const QString& title, const QIcon& icon)
    {
        setText(title);
        setIcon(icon);
        setCheckable(true);
        setFocusPolicy(Qt::TabFocus);
        setAttribute(Qt::WA_Hover);
        QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        policy.setHeightForWidth(true);
        setSizePolicy(policy);
        // A double click counts as one: what is below the pointer after the first may be another heading.
        connect(this, &QAbstractButton::clicked, this, [this] { qApp->installEventFilter(this); });
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::MouseButtonRelease) qApp->removeEventFilter(this);
        return event->type() == QEvent::MouseButtonDblClick;
    }

    QSize sizeHint() const override
    {
        const int width = fontMetrics().horizontalAdvance(text()) + 2 * IconSize() + 4 * Space();
        return {width, heightForWidth(width)};
    }

    int heightForWidth(int width) const override // long titles take several lines
    {
        const QRect room(0, 0, width - 2 * IconSize() - 4 * Space(), QWIDGETSIZE_MAX);
        const int text = fontMetrics().boundingRect(room, Qt::TextWordWrap, this->text()).height();
        return std::max(text, IconSize()) + 2 * Space();
    }

protected:
    // A pane that scrolls may have measured it before it got its width.
    void resizeEvent(QResizeEvent*) override { setMinimumHeight(heightForWidth(width())); }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        QColor shade = palette().color(QPalette::WindowText);
        shade.setAlpha(underMouse() ? 36 : 20);
        painter.fillRect(rect(), shade);

        const QRect inner = rect().adjusted(Space(), 0, -Space(), 0);
        const int size = IconSize();
        const QRect left(inner.left(), (height() - size) / 2, size, size);
        const QRect right = left.translated(inner.width() - size, 0);
        icon().paint(&painter, VisualRect(left));
        ProgramIcon(isChecked() ? "arrow-up" : "arrow-down").paint(&painter, VisualRect(right));
        const QRect middle = inner.adjusted(size + Space(), 0, -size - Space(), 0);
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(VisualRect(middle), Qt::AlignVCenter | Qt::AlignLeading | Qt::TextWordWrap, text());

        if (!hasFocus()) return;
        painter.setPen(palette().color(QPalette::Highlight));
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }

private:
    int IconSize() const { return style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, this); }
    int Space() const { return fontMetrics().height() / 3; }
    QRect VisualRect(const QRect& logical) const { return QStyle::visualRect(layoutDirection(), rect(), logical); }
};

// For screen readers. Qt would call it a check box: "Flip, not checked" is something else than a closed group.
class SpokenHeading : public QAccessibleWidget {
public:
    explicit SpokenHeading(QAbstractButton& heading)
        : QAccessibleWidget(&heading, QAccessible::Button), m_heading(heading)
    {
    }

    QString text(QAccessible::Text type) const override
    {
        return type == QAccessible::Name ? m_heading.text() : QAccessibleWidget::text(type);
    }

    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.expandable = true;
        state.expanded = m_heading.isChecked();
        state.collapsed = !state.expanded;
        return state;
    }

    QStringList actionNames() const override { return QStringList(pressAction()) + QAccessibleWidget::actionNames(); }
    void doAction(const QString& action) override
    {
        action == pressAction() ? m_heading.click() : QAccessibleWidget::doAction(action);
    }

private:
    QAbstractButton& m_heading;
};

QAccessibleInterface* SpeakHeading(const QString&, QObject* object)
{
    auto* heading = dynamic_cast<Heading*>(object);
    return heading ? new SpokenHeading(*heading) : nullptr;
}

QAbstractButton* MakeHeading(const QString& title, const QIcon& icon)
{
    QAccessible::installFactory(SpeakHeading);
    return new Heading(title, icon);
}
} // namespace

CPanelGroup::CPanelGroup(const QString& title, const QIcon& icon, QWidget* parent)
    : QWidget(parent), m_heading(MakeHeading(title, icon)), m_layout(new QVBoxLayout(this))
{
    m_layout->setContentsMargins({});
    m_layout->setSpacing(0);
    m_layout->addWidget(m_heading);
    connect(m_heading, &QAbstractButton::toggled, this, &CPanelGroup::OnToggled);
    connect(m_heading, &QAbstractButton::clicked, this, [this](bool open) {
        if (open) emit OpenedByUser();
    });
}

void CPanelGroup::SetContent(QWidget* content)
{
    m_content = content;
    m_layout->addWidget(content);
    content->setVisible(IsOpen());
}

void CPanelGroup::SetOpen(bool open)
{
    m_heading->setChecked(open);
}

void CPanelGroup::OnToggled(bool open)
{
    if (m_content) m_content->setVisible(open);
    emit Toggled(open);
}
