#include "view/imagelist.h"

#include "view/fakeshell.h"

#include <QProxyStyle>
#include <QScrollBar>

TEST(ImageList, HasRoomForItsRowsInEveryStyle)
{
    class Roomy : public QProxyStyle { // as Plasma's
        QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                               const QWidget* widget) const override
        {
            return QProxyStyle::sizeFromContents(type, option, size, widget) +
                   (type == CT_ItemViewItem ? QSize(8, 8) : QSize());
        }
    } roomy;
    FakeShell shell;
    ImageList list(
        {shell.OpenImageWindow({.image = PackedDib(4, 4, 24)}), shell.OpenImageWindow({.image = PackedDib(4, 4, 24)})});
    list.setStyle(&roomy);
    list.resize(list.sizeHint());
    list.show();
    EXPECT_EQ(list.verticalScrollBar()->maximum(), 0);
}
