#pragma once

#include "camera/camerapanel.h"
#include "camera/valuerow.h"

class QBoxLayout;
class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;

// A panel over settings of the camera. Its constructor adds a control for each of them, from top to bottom; those that
// the camera doesn't have are disabled.
class COptionsPanel : public CCameraBaseDlg {
    Q_OBJECT
public:
    COptionsPanel(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnRangesChanged() override { ShowValues(); }
    void OnGeometryChanged() override { UpdateEnabled(); }
    void OnStateChanged(bool, uint32_t) override { UpdateEnabled(); }

protected:
    CValueRow* AddValue(CameraOptionCode option, const QString& name, Unit unit = Unit::Number);
    // With a function, a click calls that instead of setting the option.
    QCheckBox* AddSwitch(CameraOptionCode option, const QString& name, std::function<void(bool on)> put = {});
    // One of several values, by its name: a row or a column of radio buttons. Where their ids aren't the values of the
    // option, put is given the id of the one that was clicked, and show or UpdateEnabled checks the camera's.
    using Choices = std::vector<std::pair<int, QString>>;
    QButtonGroup* AddChoice(CameraOptionCode option, const Choices& values, Qt::Orientation direction = Qt::Horizontal);
    QButtonGroup* AddChoice(CameraOptionCode option, const Choices& ids, Qt::Orientation direction,
                            std::function<void(int id)> put, std::function<void(QButtonGroup&)> show);
    // One of the values in the camera's list. Without a function for their texts, they have the camera's names.
    QComboBox* AddList(CameraOptionCode option, const QString& name,
                       std::function<QString(const OptionChoice&)> text = {});
    void AddWidget(CameraOptionCode option, QWidget* widget, std::function<void()> show);
    // Placed beside the previous button, if there is one.
    QPushButton* AddButton(const QString& text, std::function<void()> run);
    QLabel* AddNote(const QString& text);
    void PutDefault(CameraOptionCode option);
    virtual void PutDefaults(); // sets all options that were added with AddValue to their defaults

    // Locks what can't be changed now. Called after each change of the camera.
    virtual void UpdateEnabled() {}
    void SetEditable(CameraOptionCode option, bool editable);
    void SetLocked(CameraOptionCode option, bool locked); // see Lock
    void SetShown(CameraOptionCode option, bool shown);   // for Arrange: hides what a family of cameras never has
    void ShowValues();
    QBoxLayout* Layout() { return m_layout; }

private:
    struct Control {
        CameraOptionCode option;
        QWidget* widget;
        std::function<void()> show;
        CValueRow* value = nullptr; // the widget, if it is a CValueRow
    };
    std::vector<Control> m_controls;
    QBoxLayout* m_layout;
    QLayout* m_buttons = nullptr;
};
