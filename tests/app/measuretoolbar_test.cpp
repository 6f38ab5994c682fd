#include "app/mainwindow.h"
#include "measure/panes/measurelayer.h"
#include "view/scopeview.h"
#include "waituntil.h"

#include <QApplication>
#include <QClipboard>
#include <QLabel>
#include <QMenu>
#include <QStatusBar>
#include <QTest>
#include <QToolBar>
#include <QToolButton>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

class MeasureToolBar : public testing::Test {
protected:
    MeasureToolBar()
    {
        window.frame->resize(1093, 700); // as it first opens on a laptop
        window.frame->show();
        view = window.frame->OpenImageWindow({.image = PackedDib(200, 100, 8), .unsaved = false});
        EXPECT_TRUE(WaitUntil([&] { return Button("measure.polygon").isEnabled(); }));
    }
    QToolButton& Button(const char* menu) { return *window.frame->findChild<QToolButton*>(QLatin1String(menu)); }
    void Click(QPointF image, Qt::MouseButton button = Qt::LeftButton)
    {
        QTest::mouseClick(view->viewport(), button, {}, view->Map().ToClient(image).toPoint());
    }
    bool Prompts(const QString& text)
    {
        return WaitUntil([&] {
            return std::ranges::any_of(window.frame->statusBar()->findChildren<QLabel*>(),
                                       [&](const QLabel* label) { return label->text().contains(text); });
        });
    }

    QTemporaryDir folder;
    MainWindow window{folder.path()};
    CScopeView* view;
};

} // namespace

TEST_F(MeasureToolBar, FitsAndHasAnIconForEveryTool)
{
    const auto* bar = window.frame->findChild<QToolBar*>(u"ids_measuretoolbar"_s);
    EXPECT_LE(bar->sizeHint().width(), bar->width());
    QSet<QByteArray> pictures;
    for (const Command& command : window.Commands().Commands()) {
        if (!command.checked || !QByteArray(command.menu).startsWith("measure")) continue;
        QFile icon(u":/icons/%1.svg"_s.arg(QLatin1String(command.icon)));
        if (!icon.open(QIODevice::ReadOnly)) {
            EXPECT_FALSE(QByteArray(command.icon).startsWith("measure")) << command.icon;
            continue;
        }
        const QByteArray picture = icon.readAll();
        EXPECT_FALSE(pictures.contains(picture)) << command.icon;
        pictures += picture;
    }
    EXPECT_GT(pictures.size(), 40);
}

TEST_F(MeasureToolBar, ShowsTheToolInUseAndPromptsForEachStep)
{
    QToolButton &polygon = Button("measure.polygon"), &circle = Button("measure.circle");
    polygon.click();
    EXPECT_TRUE(Prompts(u"Polygon: click the first corner"_s));
    EXPECT_TRUE(polygon.isChecked());
    for (QPointF corner : {QPointF(10, 10), {90, 10}, {90, 60}})
        Click(corner);
    EXPECT_TRUE(Prompts(u"A right click ends it"_s));
    Click({50, 60}, Qt::RightButton);
    EXPECT_TRUE(Prompts(u"Polygon: click the first corner"_s));

    circle.menu()->actions().last()->trigger();
    EXPECT_TRUE(Prompts(u"Circle: click a point on the rim"_s));
    EXPECT_EQ(circle.toolTip(), u"Circle: 3 Points");
    EXPECT_TRUE(circle.isChecked());
    EXPECT_FALSE(polygon.isChecked());
    Click({120, 20});
    EXPECT_TRUE(Prompts(u"second point"_s));
    QTest::keyClick(view, Qt::Key_Escape);
    EXPECT_TRUE(Prompts(u"Circle: click a point on the rim"_s));

    Click({150, 80}, Qt::RightButton); // back to selecting
    EXPECT_TRUE(WaitUntil([&] { return !circle.isChecked(); }));
    EXPECT_EQ(circle.toolTip(), u"Circle: 3 Points") << "one click brings it back";
}

TEST_F(MeasureToolBar, TheMainOneTellsWhatIsCounted)
{
    QStringList tips;
    for (const QAction* action : window.frame->findChild<QToolBar*>(u"main"_s)->actions())
        tips << action->toolTip();
    EXPECT_TRUE(tips.contains(u"Count: Auto"_s) && tips.contains(u"Count: Manual"_s)) << qPrintable(tips.join(u", "_s));
}

TEST_F(MeasureToolBar, KeysOfCommandsWaitUntilTheObjectIsFinished)
{
    window.frame->activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(window.frame));
    view->setFocus();
    const auto widthAfterRotating = [&] {
        QTest::keyClick(view, Qt::Key_R, Qt::ControlModifier);
        return view->Source().Size().width();
    };
    Button("measure.polygon").click();
    for (QPointF corner : {QPointF(10, 10), {90, 10}, {90, 60}})
        Click(corner);
    EXPECT_EQ(widthAfterRotating(), 200);
    Click({50, 60}, Qt::RightButton);
    EXPECT_EQ(widthAfterRotating(), 100);
}

// Its place is taken by what else is copied, also in another program.
TEST_F(MeasureToolBar, ObjectsArePastedOnLayersAlone)
{
    Button("measure.polygon").click();
    for (QPointF corner : {QPointF(10, 10), {90, 10}, {90, 60}})
        Click(corner);
    Click({50, 60}, Qt::RightButton);
    MeasureLayer& layer = *view->FindLayer<MeasureLayer>();
    layer.Edit(EditAction::Copy);
    const auto actions = window.frame->findChildren<QAction*>();
    const QAction* paste = *std::ranges::find(actions, QKeySequence(QKeySequence::Paste), &QAction::shortcut);
    const auto becomes = [paste](bool enabled) { return WaitUntil([&] { return paste->isEnabled() == enabled; }); };

    layer.Document().SetCurrentLayer(-1);
    EXPECT_TRUE(becomes(false));
    EXPECT_TRUE(paste->toolTip().contains(u"layer"_s));
    layer.Document().SetCurrentLayer(0);
    EXPECT_TRUE(becomes(true));
    layer.Document().SetCurrentLayer(-1);
    EXPECT_TRUE(becomes(false));
    QApplication::clipboard()->setText(u"a path"_s);
    EXPECT_TRUE(becomes(true));
}
