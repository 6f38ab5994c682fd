#include "widgets/presetmenu.h"

#include "base/files.h"
#include "modal.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QMenu>
#include <QMessageBox>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

class Presets : public testing::Test {
protected:
    Presets()
    {
        glossan_init(SourcePath("lang"), u"en"_s);
        SetFailureReporter([this](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
    }
    ~Presets() override { SetFailureReporter({}); }

    // Types one name after the other, until the dialog takes one.
    static WithDialogs<CNameDlg> TypeNames(QStringList names)
    {
        return WithDialogs<CNameDlg>([names](CNameDlg& dialog) {
            for (const QString& name : names) {
                ASSERT_TRUE(dialog.isVisible()) << "closed before " << qPrintable(name);
                dialog.findChild<QLineEdit*>()->setText(name);
                dialog.accept();
            }
        });
    }
    void Manage(const std::function<void(QDialog&, CListCtrlCy&)>& work)
    {
        const WithDialogs<QDialog> user([&](QDialog& dialog) { work(dialog, *dialog.findChild<CListCtrlCy*>()); });
        ManagePresets(nullptr, store, manager);
    }

    const QList<Preset> original{{u"Dark & cold"_s, "1"}, {u"Bright"_s, "2"}};
    QList<Preset> stored = original;
    PresetStore store{{[this] { return stored; }, [this](const QList<Preset>& presets) { stored = presets; }}, 3};
    PresetManager manager{"IDD_TEST"};
    QStringList failures, messages;
    const WithDialogs<QMessageBox> reader{[this](QMessageBox& box) {
        messages << box.text();
        box.accept();
    }};
};

} // namespace

TEST_F(Presets, TheMenuSavesUnderAFreeNameAndLoads)
{
    QByteArray state = "3";
    QWidget parent;
    QMenu menu;
    PresetMenu presets{store, manager, [&] { return state; }, [&](const QByteArray& data) { state = data; }};
    FillPresetMenu(menu, &parent, presets);
    const auto user = TypeNames({u" Bright "_s, u"bright"_s});
    menu.actions().first()->trigger();
    EXPECT_EQ(messages, QStringList(glossan_string("ids_errsamename")));
    EXPECT_EQ(stored, original + QList<Preset>({{u"bright"_s, "3"}}));

    menu.clear();
    presets.isListed = [](const Preset& preset) { return preset.data != "2"; };
    presets.isEnabled = [](const Preset& preset) { return preset.data != "3"; };
    FillPresetMenu(menu, &parent, presets);
    const QList<QAction*> actions = menu.actions();
    ASSERT_EQ(actions.size(), 5);
    EXPECT_FALSE(actions[0]->isEnabled()) << "the list is full";
    EXPECT_FALSE(actions[4]->isEnabled());
    EXPECT_EQ(actions[3]->text(), u"Dark && cold");
    actions[3]->trigger();
    EXPECT_EQ(state, "1");
}

TEST_F(Presets, OnlyOkStoresWhatTheManagerChanged)
{
    for (const bool confirms : {false, true}) {
        Manage([&](QDialog& dialog, CListCtrlCy& list) {
            list.SelectRow(1);
            for (const QStringList& names : {QStringList{u"Bright"_s}, {u"Dark & cold"_s, u"Sun"_s}}) {
                const auto user = TypeNames(names);
                PressButton(dialog, "rename");
            }
            list.SelectRow(0);
            PressButton(dialog, "remove");
            EXPECT_EQ(list.topLevelItem(0)->text(0) + list.topLevelItem(0)->text(1), u"1Sun");
            confirms ? dialog.accept() : dialog.reject();
        });
        EXPECT_EQ(stored, confirms ? QList<Preset>({{u"Sun"_s, "2"}}) : original);
    }
    EXPECT_EQ(messages.size(), 2) << "its own name isn't taken";
}

TEST_F(Presets, AnImportReplacesTheListUnlessTheFileHoldsNone)
{
    const QTemporaryDir folder;
    manager.file = {{u"Preset Files"_s, u"pst"_s},
                    [](const QList<Preset>& presets) { return presets.last().name.toUtf8(); },
                    [](const QByteArray& bytes) {
                        return bytes == "junk" ? QList<Preset>() : QList<Preset>({{QString::fromUtf8(bytes), "9"}});
                    }};
    ReplaceFile(folder.filePath(u"junk.pst"_s), "junk");
    Manage([&](QDialog& dialog, CListCtrlCy& list) {
        for (const auto& [button, file, rows] :
             {std::tuple("export", u"a"_s, 2), {"import", u"junk.pst"_s, 2}, {"import", u"a.pst"_s, 1}}) {
            const auto user = ChooseFile(folder.filePath(file));
            PressButton(dialog, button);
            EXPECT_EQ(list.topLevelItemCount(), rows);
        }
        dialog.accept();
    });
    EXPECT_EQ(failures, QStringList(u"ids_errfileformat"_s));
    EXPECT_EQ(stored, QList<Preset>({{u"Bright"_s, "9"}}));
}

TEST_F(Presets, AtMostOneIsChecked)
{
    manager.columns = {{.title = "ids_name",
                        .isChecked = [](const Preset& preset) { return preset.data == "1"; },
                        .setChecked = [](Preset& preset, bool checked) { preset.data = checked ? "1" : "0"; }}};
    Manage([](QDialog& dialog, CListCtrlCy& list) {
        list.topLevelItem(1)->setCheckState(1, Qt::Checked);
        EXPECT_EQ(list.topLevelItem(0)->checkState(1), Qt::Unchecked);
        dialog.accept();
    });
    EXPECT_EQ(stored[0].data + stored[1].data, "01");
}
