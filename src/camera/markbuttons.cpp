#include "camera/markbuttons.h"

#include <QHBoxLayout>
#include <QStyleOptionButton>
#include <QStylePainter>

namespace {
constexpr int kInset = 2;
}

CMarkButton::CMarkButton(QWidget* parent) : QPushButton(parent)
{
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    setMinimumHeight(fontMetrics().height() * 2);
}

void CMarkButton::SetCaption(const QString& caption)
{
    m_caption = caption;
    setAccessibleName(caption);
    setToolTip(caption);
    update();
}

void CMarkButton::SetMarked(bool marked)
{
    if (std::exchange(m_marked, marked) != marked) update();
}

// The style's own margins would leave no room for the caption.
void CMarkButton::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    painter.drawControl(QStyle::CE_PushButton, option);

    QRect room = rect().adjusted(kInset, kInset, -kInset, -kInset);
    if (m_marked) {
        const QRect mark(room.topLeft(), QSize(std::min(8, room.width() / 6), room.height()));
        painter.fillRect(mark, isEnabled() ? QColor(46, 180, 80) : palette().color(QPalette::Mid));
        room.setLeft(mark.right() + 1);
    }
    const QString shown = fontMetrics().elidedText(m_caption, Qt::ElideRight, room.width());
    painter.drawItemText(room, Qt::AlignCenter, palette(), isEnabled(), shown.size() > 1 ? shown : m_caption.left(1),
                         QPalette::ButtonText);
}

ImplMarkButton::ImplMarkButton(QWidget* parent) : QWidget(parent)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(kInset);
    for (int index = 0; CMarkButton * &button : m_buttons) {
        button = new CMarkButton;
        button->SetCaption(QString::number(index + 1));
        connect(button, &QPushButton::clicked, this, [this, index] { emit Clicked(index); });
        row->addWidget(button, 1);
        ++index;
    }
}

void ImplMarkButton::LayoutMarkButtons(int count)
{
    for (int i = 0; i < kMaxButtons; ++i)
        Button(i).setVisible(i < count);
}

void ImplMarkButton::SetMark(int index)
{
    for (int i = 0; i < kMaxButtons; ++i)
        Button(i).SetMarked(i == index);
}

int ImplMarkButton::Mark() const
{
    const auto marked = std::ranges::find_if(m_buttons, &CMarkButton::IsMarked);
    return marked == m_buttons.end() ? -1 : int(marked - m_buttons.begin());
}
