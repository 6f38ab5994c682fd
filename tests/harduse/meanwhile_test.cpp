/*
 * Opens each modeless dialog, changes the picture under it with commands of the image menu and
 * with undo, and then checks how the dialog ends. kDialogs has a pair of functions for each
 * dialog: open starts the work, confirm ends it and checks the outcome. Try runs one such round on
 * a fresh picture, with the changes in between. The test is repeated for each row of kDialogs, and
 * modal dialogs that the commands bring up are answered by ConfirmChanged.
 */
#include "harduse/workplace.h"

#include "count/autodlg.h"
#include "count/manualdlg.h"
#include "measure/calibration/calibratedlg.h"
#include "measure/calibration/graylayer.h"
#include "measure/calibration/nosedlg.h"
#include "modal.h"
#include "multi/composite/compositedlg.h"
#include "process/analysis/profiledlg.h"
#include "view/stillimage.h"
#include "widgets/graphbase.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>

using namespace Qt::StringLiterals;

// While a modeless dialog is open, the user can change the picture that it works on. It then follows the picture, keeps
// it from being changed, or closes. What it gives in the end must belong to the picture that is there.

namespace {

// Finds a visible window of this type, or null. Hidden ones are passed over, so a dialog that was
// closed but not yet deleted doesn't count.
template <class Dialog> Dialog* Open()
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* dialog = dynamic_cast<Dialog*>(window); dialog && dialog->isVisible()) return dialog;
    return nullptr;
}

// For steps that can't go on without the dialog: the exception fails the test, where a null
// pointer would crash it.
template <class Dialog> Dialog& Opened()
{
    auto* dialog = Open<Dialog>();
    if (!dialog) throw std::runtime_error("the dialog isn't there");
    return *dialog;
}

void TypeLength(Workplace& place)
{
    // Counts on through all tests of the run, so no two fields get the same name.
    static int names = 0;
    auto& dialog = Opened<CCalibrateDlg>();
    for (auto* combo : dialog.findChildren<QComboBox*>())
        if (combo->isEditable() && combo->isEnabled()) combo->setEditText(QString::number(++names));
    QTest::keyClicks(dialog.findChild<CNumEdit*>(), u"50"_s);
    place.Click(dialog, u"&Apply"_s);
}

std::vector<COLORREF16> ShownProfile()
{
    return Opened<CProfileDlg>().findChild<CGraphBase*>()->GetData().samples;
}

struct ModelessDialog {
    const char* name;
    void (*open)(Workplace&, CScopeView&); // and begin to work with it
    // Ends the work. before: the picture as it was when the dialog was opened.
    void (*confirm)(Workplace&, CScopeView&, const PackedDib& before);
};

// Where a dialog may close by itself, confirm must cope with its absence. The others use Opened
// and so demand that it is still there.
const ModelessDialog kDialogs[] = {
    {"Calibrate",
     [](Workplace& place, CScopeView&) {
         place.Choose("ids_menucalibrate");
         TypeLength(place);
     },
     [](Workplace&, CScopeView& view, const PackedDib&) {
         const double scale = view.Still()->Scale(); // right since Apply, and through all changes
         if (auto* dialog = Open<CCalibrateDlg>()) dialog->accept();
         EXPECT_DOUBLE_EQ(view.Still()->Scale(), scale);
     }},
    {"Nosepieces", [](Workplace& place, CScopeView&) { place.Choose("ids_menunosepieces"); },
     [](Workplace&, CScopeView&, const PackedDib&) { Opened<CNoseDlg>().accept(); }},
    {"GrayCalibration", [](Workplace& place, CScopeView&) { place.Choose("ids_menugraycalibration"); },
     [](Workplace& place, CScopeView& view, const PackedDib&) {
         // Draws the view at once, so that the layer has to paint over the changed picture before
         // it is ended.
         view.grab();
         place.Choose("ids_menugraycalibration");
         EXPECT_FALSE(view.FindLayer<GrayLayer>());
     }},
    {"Count",
     [](Workplace& place, CScopeView& view) {
         place.Choose("ids_menucountauto");
         CCountAutoDlg::Of(view)->findChild<QPushButton*>(u"add"_s)->menu()->actions().last()->trigger();
         Opened<CCountMethodDlg>().accept();
         // The count must be finished before the picture changes, or the outcome would depend on
         // timing.
         WaitFor("the objects", [&] { return !view.FindLayer<CountLayer>()->IsBusy(); });
     },
     [](Workplace&, CScopeView& view, const PackedDib& before) {
         const auto& layer = *view.FindLayer<CountLayer>();
         CCountAutoDlg* dialog = CCountAutoDlg::Of(view);
         // The dialog and the session of the layer must end together. If both are still there,
         // neither the picture nor the counted image may have been replaced.
         EXPECT_EQ(dialog != nullptr, layer.HasSession());
         if (!dialog) return;
         EXPECT_TRUE(view.Still()->Image().SharesWith(before));
         EXPECT_TRUE(layer.Counted()->dulex_segm_inimg().SharesWith(before));
         dialog->accept();
     }},
    {"ManualCount",
     [](Workplace& place, CScopeView& view) {
         place.Choose("ids_menucountmanual");
         place.Click(Opened<CCountManualDlg>(), u"add"_s);
         QTest::mouseClick(view.viewport(), Qt::LeftButton);
     },
     [](Workplace&, CScopeView& view, const PackedDib& before) {
         // The one click from open must still be the only mark.
         EXPECT_EQ(TotalMarks(view.FindLayer<ManualCountLayer>()->classes), 1u);
         EXPECT_TRUE(view.Still()->Image().SharesWith(before));
         Opened<CCountManualDlg>().reject();
     }},
    {"Profile",
     [](Workplace& place, CScopeView&) {
         place.DrawLine();
         place.Choose("ids_lineprofile");
     },
     [](Workplace& place, CScopeView&, const PackedDib&) {
         // A dialog opened afresh computes the profile from the present picture. If the old one
         // had not followed the change, the two would differ.
         const std::vector<COLORREF16> shown = ShownProfile();
         Opened<CProfileDlg>().reject();
         place.Choose("ids_lineprofile");
         EXPECT_EQ(ShownProfile(), shown);
         Opened<CProfileDlg>().reject();
     }},
    {"Composite",
     [](Workplace& place, CScopeView&) {
         ChildWindow* source = place.Front().window;
         place.Choose("ids_menucomposite");
         place.Click(Opened<CDialogColorComposite>(), u"add"_s);
         // The composite may have come to the front. The changes are meant for the source picture,
         // so its window is activated again.
         place.Frame().Activate(source);
     },
     [](Workplace&, CScopeView& view, const PackedDib& before) {
         EXPECT_TRUE(view.Still()->Image().SharesWith(before));
         Opened<CDialogColorComposite>().reject();
     }},
};

// Makes sure that a resize and a turn change something.
void ConfirmChanged(Workplace& place, QDialog& dialog)
{
    // The modeless dialog under test must not be confirmed here, only those that a command waits
    // for.
    if (!dialog.isModal()) return;
    if (auto* width = dialog.findChild<CNumEdit*>(u"width"_s)) width->stepBy(-100);
    if (auto* direction = dialog.findChild<QRadioButton*>()) direction->click();
    place.Confirm(dialog);
}

bool ChangesPictures(const Command& command)
{
    // A string_view must not be made from a null pointer, so a missing menu becomes an empty name.
    // Submenus of image count too, except image.analyze.
    const std::string_view menu = command.menu ? command.menu : "";
    return command.run && menu.starts_with("image") && menu != "image.analyze";
}

class PictureChanged : public testing::TestWithParam<size_t> {
protected:
    PictureChanged()
    {
        place.onDialog = [this](QDialog& dialog) { ConfirmChanged(place, dialog); };
    }

    void Try(const std::vector<const Command*>& changes)
    {
        place.OpenPicture(0);
        ChildWindow* window = place.Front().window;
        CScopeView& view = *window->View();
        place.Choose("ids_fliphorizontal"); // so that there is something to undo
        view.SetSelection(QRect(20, 20, 100, 80));
        const ModelessDialog& dialog = kDialogs[GetParam()];
        dialog.open(place, view);
        // Taken after open, so that whatever opening did to the picture is already in it.
        const PackedDib before = view.Still()->Image();
        for (const Command* change : changes) {
            // A disabled command is skipped: this is how a dialog can keep the picture from being
            // changed.
            if (IsEnabled(*change, place.Front())) ::Run(*change, place.Front());
            ProcessPostedEvents();
            // confirm uses the view of this window, so a change must not bring another one to the
            // front. A failure leaves only this round.
            ASSERT_EQ(place.Front().window, window);
        }
        dialog.confirm(place, view, before);
        ProcessPostedEvents();
        // Otherwise the changed pictures would count as unsaved when their windows are closed.
        for (ChildWindow* each : place.Frame().Windows())
            each->View()->Still()->MarkSaved();
        ASSERT_TRUE(place.Frame().CloseWindows(place.Frame().Windows()));
        ProcessPostedEvents();
        // Takes the warnings out, so that the next round starts with none.
        EXPECT_EQ(std::exchange(place.warnings, {}).join(u'\n').toStdString(), "");
    }

    Workplace place{false};
};

} // namespace

TEST_P(PictureChanged, UnderAnOpenDialog)
{
    const auto& all = place.Commands().Commands();
    const auto undo = std::ranges::find(all, std::string_view("ids_undo"), &Command::text);
    // Undo alone takes back the flip from Try. Below, each command is tried by itself and then
    // followed by undo.
    Try({&*undo});
    int changes = 0;
    for (const Command& command : all) {
        if (!ChangesPictures(command)) continue;
        SCOPED_TRACE(command.text);
        ++changes;
        Try({&command});
        Try({&command, &*undo});
    }
    // Guards against a filter that matches hardly anything, with which the loop would pass without
    // testing much.
    EXPECT_GT(changes, 30);
}

INSTANTIATE_TEST_SUITE_P(, PictureChanged, testing::Range<size_t>(0, std::size(kDialogs)),
                         [](const auto& row) { return kDialogs[row.param].name; });
