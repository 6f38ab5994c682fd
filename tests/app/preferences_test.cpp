#include "testprogram.h"

#include "app/mainwindow.h"
#include "files/formats/savetypes.h"
#include "view/preferencessheet.h"
#include "view/settings.h"
#include "widgets/dialogs.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {
class Preferences : public testing::Test {
protected:
    void Press(QDialogButtonBox::StandardButton button)
    {
        m_sheet.findChild<QDialogButtonBox*>()->button(button)->click();
    }

    const QTemporaryDir m_folder;
    MainWindow m_window{m_folder.path()};
    CPreferencesSheet m_sheet{*m_window.frame, m_window.Commands(), m_window.frame};
    Profile& m_profile = m_window.GetServices().profile;
};
} // namespace

TEST_F(Preferences, OnlyWhatWasChangedIsStored)
{
    m_sheet.show();
    auto* types = m_sheet.findChild<QListWidget*>();
    QListWidgetItem* png = types->findItems(u"png"_s, Qt::MatchStartsWith).value(0);
    ASSERT_TRUE(png);
    png->setCheckState(Qt::Unchecked);
    EXPECT_TRUE(GetExtensionFlag(m_profile, u"png"_s, false)); // not yet
    Press(QDialogButtonBox::Apply);
    EXPECT_FALSE(GetExtensionFlag(m_profile, u"png"_s, false));
    EXPECT_TRUE(GetExtensionFlag(m_profile, u"jpg"_s, false));
    EXPECT_EQ(m_profile.GetProfileInt(u"Ruler"_s, u"clrGrid"_s, -1), -1);
    EXPECT_TRUE(m_sheet.isVisible());
}

TEST_F(Preferences, ARefusedValueKeepsTheSheetOpenAtItsField)
{
    m_sheet.show();
    QApplication::setActiveWindow(&m_sheet);
    auto* external = m_sheet.findChild<CPathEdit*>();
    external->SetPath(u"/no/such/program"_s);
    emit external->Changed();
    m_sheet.findChild<QTabWidget*>()->setCurrentIndex(0);
    Press(QDialogButtonBox::Ok);
    EXPECT_EQ(m_window.failures, QStringList(u"ids_notaprogram"_s));
    EXPECT_TRUE(m_sheet.isVisible());
    EXPECT_TRUE(external->isAncestorOf(QApplication::focusWidget()) || external == QApplication::focusWidget());

    external->SetPath(u"/bin/sh"_s);
    Press(QDialogButtonBox::Ok);
    EXPECT_FALSE(m_sheet.isVisible());
    EXPECT_EQ(m_profile.Get(ViewSettings::kExternalProgram), u"/bin/sh"_s);
}
