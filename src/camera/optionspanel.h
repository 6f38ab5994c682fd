#pragma once

#include "camera/camerapanel.h"
#include "camera/valuerow.h"

class QAbstractButton;
class QBoxLayout;

// A panel over settings of the camera. Its constructor adds a control for each of them, from top to bottom; those that
// a camera doesn't have are out of sight while it is open.
class COptionsPanel : public CCameraBaseDlg {
    Q_OBJECT
public:
    COptionsPanel(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void OnOptionChanged(CameraOption option) override;
    void OnStateChanged() override { EnableControls(); }

protected:
    void AddValue(CameraOption option, const QString& name, Unit unit = Unit::Number);
    void AddSwitch(CameraOption option, const QString& name);
    void AddWidget(CameraOption option, QWidget* widget, std::function<void()> show);

    // Buttons side by side.
    struct Button {
        QString text;
        std::function<void()> run;
        std::optional<CameraOption> option = {}; // only for cameras that have this
        QString tip = {};
    };
    void AddButtons(const std::vector<Button>& buttons);
    void PutDefaults(); // of all that was added with AddValue

    // Locks what can't be changed now. Called after each change of the camera.
    virtual void EnableControls() {}
    void SetEditable(CameraOption option, bool editable); // what was added with AddValue
    QBoxLayout* Layout() { return m_layout; }

private:
    struct Control {
        CameraOption option;
        QWidget* widget;
        std::function<void()> show;
        CValueRow* value = nullptr; // the widget, when it is one
    };
    std::vector<Control> m_controls;
    QBoxLayout* m_layout;
};
