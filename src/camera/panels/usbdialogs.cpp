#include "camera/panels/usbdialogs.h"

#include "camera/optionspanel.h"
#include "camera/panels/family.h"
#include "camera/panels/register.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>

// The two dialogs of a USB camera, with its settings as the device has them, and the panel that opens them.

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// One column of the properties. It stands outside the pane, so it listens to the camera itself.
class PropertyColumn : public COptionsPanel {
public:
    struct Property {
        CameraOptionCode option;
        const char* name;
        Unit unit = Unit::Number;
        std::optional<CameraOptionCode> automatic = {};
    };

    PropertyColumn(Shell& shell, LiveCamera& camera, std::vector<Property> properties)
        : COptionsPanel(shell, camera), m_properties(std::move(properties))
    {
        for (const Property& property : m_properties) {
            AddValue(property.option, QLatin1String(property.name), property.unit);
            if (property.automatic) AddSwitch(*property.automatic, u"Auto"_s);
        }
        Layout()->addStretch();
        AddButton(u"Defaults"_s, [this] { PutDefaults(); });
        setMinimumWidth(fontMetrics().averageCharWidth() * 36);
        connect(&camera, &LiveCamera::OptionChanged, this, &COptionsPanel::OnOptionChanged);
        ShowValues();
    }

protected:
    void UpdateEnabled() override
    {
        for (const Property& property : m_properties)
            if (property.automatic) SetEditable(property.option, !Camera().Get(*property.automatic));
    }
    void PutDefaults() override
    {
        for (const Property& property : m_properties) {
            if (!property.automatic) {
                PutDefault(property.option);
                continue;
            }
            const auto range = Camera().Range(*property.automatic);
            PutDefaultAndAutomatic(Camera(), property.option, *property.automatic, range && range->defaultValue);
        }
    }

private:
    const std::vector<Property> m_properties;
};

void ShowSourceDialog(Shell& shell, LiveCamera& camera)
{
    QDialog dialog(shell.Window());
    dialog.setWindowTitle(u"Properties"_s);
    auto* grid = new QGridLayout(&dialog);
    grid->addWidget(new PropertyColumn(shell, camera,
                                       {{Brightness, "Brightness:"},
                                        {Contrast, "Contrast:"},
                                        {Hue, "Hue:"},
                                        {Saturation, "Saturation:"},
                                        {Sharpness, "Sharpness:"},
                                        {Gamma, "Gamma:"}}),
                    0, 0);
    grid->addWidget(new PropertyColumn(shell, camera,
                                       {{ExposureTime, "Exposure Time:", Unit::Time, AutoExposure},
                                        {Gain, "Gain:"},
                                        {WhiteBalanceTemperature, "White Balance:", Unit::Number, AutoWhiteBalance},
                                        {Focus, "Focus:", Unit::Number, AutoFocus}}),
                    0, 1);
    auto* close = new QDialogButtonBox(QDialogButtonBox::Close);
    QObject::connect(close, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    grid->addWidget(close, 1, 0, 1, 2);
    for (auto* button : dialog.findChildren<QPushButton*>())
        button->setAutoDefault(false); // Enter belongs to the value that is being typed
    glossan_dialog(&dialog, "IDD_USBPROPERTIES");
    QObject::connect(&camera, &LiveCamera::Closed, &dialog, &QDialog::reject);
    dialog.exec();
}

void ShowFormatDialog(Shell& shell, LiveCamera& camera)
{
    QDialog dialog(shell.Window());
    dialog.setWindowTitle(u"Format"_s);
    auto *sizes = new QComboBox, *codecs = new QComboBox;
    sizes->setObjectName(u"size"_s);
    for (const QSize size : camera.Model().resolutions)
        sizes->addItem(u"%1 × %2"_s.arg(size.width()).arg(size.height()));
    sizes->setCurrentIndex(camera.Resolution());
    for (const OptionChoice& codec : camera.List(VideoCodec))
        codecs->addItem(codec.name, qlonglong(codec.value));
    codecs->setCurrentIndex(codecs->findData(qlonglong(camera.Get(VideoCodec))));
    auto* form = new QFormLayout(&dialog);
    form->addRow(u"Output Size:"_s, sizes);
    form->addRow(u"Compression:"_s, codecs);
    form->setRowVisible(codecs, codecs->count() > 0);
    form->addRow(MakeOkCancel(&dialog));
    glossan_dialog(&dialog, "IDD_USBFORMAT");
    QObject::connect(&camera, &LiveCamera::Closed, &dialog, &QDialog::reject);
    if (dialog.exec() != QDialog::Accepted) return;
    const bool mayChange = MayChangeReadout(shell, camera, sizes->currentIndex(), camera.Get(HardwareBin));
    if (!mayChange || camera.IsSizeLocked()) return;
    camera.Put(VideoCodec, codecs->currentData().toLongLong());
    camera.OnSetLiveResolution(sizes->currentIndex());
}

bool CanShowSourceDialog(const LiveCamera& camera)
{
    return !(camera.State() & (TakingStill | TimeLapse));
}

bool CanShowFormatDialog(const LiveCamera& camera)
{
    return CanShowSourceDialog(camera) && !camera.IsSizeLocked();
}

class CCameraFormatDlg : public COptionsPanel {
public:
    CCameraFormatDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        m_format = AddButton(u"Format"_s, [&] { ShowFormatDialog(shell, camera); });
        m_properties = AddButton(u"Properties"_s, [&] { ShowSourceDialog(shell, camera); });
        m_format->setIcon(ProgramIcon("transform-crop"));
        m_properties->setIcon(ProgramIcon("configure"));
        glossan_dialog(this, "IDD_CAMERAFORMAT");
    }

protected:
    void UpdateEnabled() override
    {
        m_properties->setEnabled(CanShowSourceDialog(Camera()));
        m_format->setEnabled(CanShowFormatDialog(Camera()));
    }

private:
    QPushButton *m_format, *m_properties;
};

} // namespace

void RegisterUsbDialogsPanel(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Format, MakePanel<CCameraFormatDlg>});
}

void RegisterUsbDialogCommands(CommandTable& table, LiveCamera& camera)
{
    const auto add = [&](int number, const char* text, int order, void (*show)(Shell&, LiveCamera&),
                         bool (*canShow)(const LiveCamera&)) {
        table.Add(Command{.id = {CommandOwner::LiveFrame, number},
                          .text = text,
                          .menu = "capture",
                          .order = order,
                          .windows = {WindowKind::Live},
                          .run = [&camera, show](const Target& target) { show(target.shell, camera); },
                          .enabled =
                              [&camera, canShow](const Target&) {
                                  return camera.IsOpen() && KindOf(camera.Model().type) == CameraKind::Library &&
                                         !camera.Model().Has(CameraFlag::Video) && canShow(camera);
                              }});
    };
    add(30801, "ids_menuusbproperties", 500, ShowSourceDialog, CanShowSourceDialog);
    add(30802, "ids_menuusbformat", 510, ShowFormatDialog, CanShowFormatDialog);
}
