#include "testservices.h"
#include "widgets/settingcontrols.h"

#include <QDialog>
#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kGrid{"Page", "Grid", true};
constexpr IntSetting kMode{"Page", "Mode", 2, 1, 3};
constexpr IntSetting kDpi{"Page", "Dpi", 300, 10, 1200};

class SettingControlsTest : public testing::Test {
protected:
    int Stored(const IntSetting& setting) const
    {
        return m_profile.GetProfileInt(QLatin1String(setting.section), QLatin1String(setting.name), -1);
    }

    TestServices m_services;
    Profile& m_profile = m_services.profile;
    SettingControls m_controls{m_profile};
    const std::unique_ptr<QCheckBox> m_grid{m_controls.MakeCheck(u"Grid"_s, kGrid)};
    const std::unique_ptr<QComboBox> m_mode{m_controls.MakeList({u"a"_s, u"b"_s, u"c"_s}, kMode)};
    const std::unique_ptr<CNumEdit> m_dpi{m_controls.MakeNumber(kDpi)};
};

} // namespace

TEST_F(SettingControlsTest, ShowValuesTellEachChangeAndStoreThemWhenAsked)
{
    EXPECT_TRUE(m_grid->isChecked());
    EXPECT_EQ(m_mode->currentText(), u"b"_s);
    EXPECT_EQ(m_dpi->GetInt(), 300);

    const QSignalSpy modified(&m_controls, &SettingControls::Modified);
    m_grid->setChecked(false);
    m_mode->setCurrentIndex(2);
    m_dpi->SetValue(600);
    EXPECT_EQ(modified.size(), 3);
    EXPECT_EQ(Stored(kMode), -1);
    m_controls.Store();
    EXPECT_FALSE(m_profile.Get(kGrid));
    EXPECT_EQ(Stored(kMode), 3);
    EXPECT_EQ(Stored(kDpi), 600);
}

TEST_F(SettingControlsTest, WhatIsDisabledKeepsItsStoredValue)
{
    m_profile.Set(kDpi, 150);
    m_dpi->SetValue(600);
    m_dpi->setEnabled(false);
    m_controls.Store();
    EXPECT_EQ(Stored(kDpi), 150);
    EXPECT_EQ(Stored(kMode), 2);
}

TEST_F(SettingControlsTest, StoredChangesLeaveTheRestToItsDefaults)
{
    m_dpi->SetValue(600);
    m_controls.StoreChanges();
    EXPECT_EQ(Stored(kDpi), 600);
    EXPECT_EQ(Stored(kMode), -1);

    m_profile.Set(kDpi, 150); // by another window
    m_controls.StoreChanges();
    EXPECT_EQ(Stored(kDpi), 150);
}

TEST_F(SettingControlsTest, ADialogStoresThemAtOkAlone)
{
    for (const bool accepts : {false, true}) {
        QDialog dialog;
        auto* controls = new SettingControls(m_profile, &dialog);
        QComboBox* mode = controls->MakeList({u"a"_s, u"b"_s, u"c"_s}, kMode);
        mode->setParent(&dialog);
        mode->setCurrentIndex(0);
        accepts ? dialog.accept() : dialog.reject();
        EXPECT_EQ(Stored(kMode), accepts ? 1 : -1);
    }
}
