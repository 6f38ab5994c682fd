#pragma once

#include "count/countlayer.h"
#include "count/countpreset.h"

#include <QDialog>

class QLineEdit;
class QVBoxLayout;

// What the dialogs that define a category share: its name, Options, Preset, OK and Cancel. They are modeless, work on a
// copy, and delete themselves when they end.
class CCountMethodDlg : public QDialog {
    Q_OBJECT
public:
    static CCountMethodDlg* Make(QWidget* parent, CountLayer& layer, CountCategory category, bool isNew);
    virtual CountCategory Category() const;
    void accept() override;

protected:
    CCountMethodDlg(QWidget* parent, CountLayer& layer, CountCategory category, const char* section);

    // Last in the constructor: the common rows go below the dialog's own.
    void AddCommonRows(const char* dialog, const CountPresetKind& kind, CountPresetHooks hooks);
    void TakeOver(const CountCategory& preset); // its name, colour and filter
    void Preview();
    void OnPointer(std::function<void(std::optional<QPoint>)> show); // show: gets the pixel under it
    virtual void OnOptionsChanged() {}

    CountLayer& m_layer;
    Profile& m_profile;
    CountCategory m_category;
    QVBoxLayout* m_layout;
    QPushButton* m_ok = nullptr;

private:
    void OnOptions();
    const char* m_section; // of its settings
    QLineEdit* m_name;
};

// The watershed and the two thresholds, which have nothing to set.
class CCountOtsuDlg : public CCountMethodDlg {
    Q_OBJECT
public:
    CCountOtsuDlg(QWidget* parent, CountLayer& layer, CountCategory category);
};
