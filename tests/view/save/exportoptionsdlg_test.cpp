#include "modal.h"
#include "view/fakeshell.h"
#include "view/save/exportoptionsdlg.h"
#include "view/scopeview.h"

namespace {

struct Labels : LabelledLayer {
    Labels() : LabelledLayer(LayerOrder::Measurements) {}
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    bool HasSavedMarks() const override { return true; }
};

} // namespace

TEST(ExportOptionsDlg, IsAskedWhereLabelsAreBurntIn)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    NewImage image;
    image.image = PackedDib(8, 8, 24);
    CScopeView& view = *shell.OpenImageWindow(image);
    profile.Set(CExportOptionsDlg::kZoom, 150);
    bool accepts = false;
    const WithDialogs<CExportOptionsDlg> answer([&](CExportOptionsDlg& dialog) {
        PressButton(dialog, "defaults");
        accepts ? dialog.accept() : dialog.reject();
    });
    EXPECT_FALSE(AskExportOptions(profile, view, 3000).labelSize) << "nothing is measured";

    view.AddLayer<Labels>();
    EXPECT_THROW(AskExportOptions(profile, view, 3000), Cancelled);
    profile.Set(CExportOptionsDlg::kShowDlg, false);
    EXPECT_EQ(AskExportOptions(profile, view, 3000).labelSize, 69);

    profile.Set(CExportOptionsDlg::kShowDlg, true);
    accepts = true;
    EXPECT_EQ(AskExportOptions(profile, view, 3000).labelSize, 46);
    EXPECT_EQ(profile.Get(CExportOptionsDlg::kZoom), 100);
}
