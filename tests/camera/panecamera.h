#pragma once

#include "camera/camerapane.h"
#include "camera/panels/register.h"
#include "capture/register.h"
#include "platform/sarnix/simulated/simulateddevice.h"
#include "platform/trelm/scriptedcamera.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/frames/register.h"
#include "view/register.h"
#include "waituntil.h"

#include <QAbstractButton>
#include <QLabel>
#include <QSlider>
#include <QTest>
#include <map>

// A camera with the settings that a test gives it. It takes what it is told, and can change its mind.
class OptionCamera : public ScriptedCamera {
public:
    struct Setting {
        OptionRange range;
        OptionValue value;
    };
    std::map<CameraOptionCode, Setting> settings;
    std::map<CameraOptionCode, std::vector<OptionChoice>> lists;
    std::vector<CaptureFormat> formats; // of stills apart from the frames
    bool hasAreas = false;
    CameraModelInfo model{.name = QStringLiteral("Scripted"),
                          .resolutions = {{640, 480}, {320, 240}},
                          .formats = {PixelFormatCode::Raw8, PixelFormatCode::Raw12}};

    void Take(CameraOptionCode option, int value)
    {
        settings.at(option).value = value;
        Send({CameraEvent::OptionChanged, option, value});
    }

    const CameraModelInfo& Model() const override { return model; }
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        const auto found = settings.find(option);
        return found == settings.end() ? std::nullopt : std::optional(found->second.range);
    }
    OptionValue get_Option(CameraOptionCode option) const override { return settings.at(option).value; }
    void put_Option(CameraOptionCode option, OptionValue value) override
    {
        Setting& setting = settings.at(option);
        setting.value = std::clamp(value, setting.range.min, setting.range.max);
    }
    std::vector<OptionChoice> list_Option(CameraOptionCode option) const override
    {
        return lists.contains(option) ? lists.at(option) : std::vector<OptionChoice>();
    }
    int get_Resolution() const override { return m_resolution; }
    void put_Resolution(int index) override { m_resolution = index; }
    bool HasArea(CameraArea) const override { return hasAreas; }
    bool CanTakeStill(const StillRequest& request) const override
    {
        return std::ranges::find(formats, request.format) != formats.end();
    }

private:
    int m_resolution = 0;
};

// The camera pane over such a camera, used as a user would.
class PaneFixture : public testing::Test {
protected:
    explicit PaneFixture(bool astronomy = false) : shell(astronomy)
    {
        std::ranges::for_each(SimulatedModels(), ForgetSettings); // those of the test before
        RegisterMenus(m_commands);
        RegisterSaveCommands(m_commands);
        RegisterCaptureCommands(m_commands, live);
        RegisterRecordCommands(m_commands, live, m_batch);
        RegisterCameraPanels(panels);
        MakePane();
    }

    void TearDown() override { live.Close(); } // as the program does before its window goes

    void MakePane()
    {
        pane = std::make_unique<CCameraPane>(shell, live, m_commands, panels);
        pane->resize(260, 900);
        pane->show();
    }
    void Open(const char* id = "scripted") // or that of a simulated camera
    {
        live.Open({QLatin1String(id), QStringLiteral("Scripted")});
        ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
    }

    // What stands there with this text, if it can be seen.
    template <class Widget> Widget* Find(const char* text)
    {
        for (Widget* widget : pane->findChildren<Widget*>())
            if (widget->text() == QLatin1String(text) && widget->isVisible()) return widget;
        return nullptr;
    }
    void Click(const char* text)
    {
        auto* button = Find<QAbstractButton>(text);
        ASSERT_TRUE(button) << text;
        for (const QWidget* level = button; level; level = level->parentWidget()) // each level asks the next for room
            QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        QTest::mouseClick(button, Qt::LeftButton, {}, {8, button->height() / 2});
    }
    template <class Widget> Widget& Beside(const char* label)
    {
        return *Find<QLabel>(label)->parentWidget()->findChild<Widget*>();
    }

    FakeShell shell;
    std::shared_ptr<OptionCamera> camera = std::make_shared<OptionCamera>();
    LiveCamera live{shell.GetServices(),
                    [this](const QString& id) { return id == u"scripted" ? trelm_device(camera) : trelm_device(id); }};
    CameraPanelTable panels;
    std::unique_ptr<CCameraPane> pane;

private:
    BatchRecord m_batch{shell.GetServices().jobs, shell.GetNaming(), live};
    CommandTable m_commands{false};
};
