#pragma once

#include "multi/composite/compositepresets.h"
#include "multi/composite/compositewindows.h"
#include "multi/composite/dyetable.h"

#include <QDialog>

class AdjustBox;
class CListCtrlEx;
class QMenu;

// The modeless dialog of a colour composite: its channels, their adjustment and the presets. What differs between
// composing open images and the live picture is in the two classes derived from it. It is used once; whoever opened it
// deletes it, since it may be closed while a dialog of its own is still open.
class CDialogColorComposite : public QDialog {
public:
    bool IsOpen() const { return m_open; }
    const Composition& GetComposition() const { return m_composition; }
    void done(int result) override;

protected:
    enum class Mode { Images, Live };
    CDialogColorComposite(Shell& shell, Mode mode, Composition composition);
    void Start(); // at the end of the derived constructor

    virtual void OnAddChannel() = 0;
    virtual void OnDye() = 0;
    virtual void OnToggled() {}
    virtual void FillItemMenu(QMenu& menu) = 0;
    virtual void FillPresetItems(QMenu& menu);
    virtual bool CanSavePreset() const;
    virtual bool CanLoadPreset(const CompositePreset&) const { return true; }
    virtual void LoadPreset(const CompositePreset& preset); // of as many channels as there are
    virtual void RequestRecompose() = 0;
    virtual void BestFitAll() = 0;
    virtual void OnClosing() {}

    virtual QString ChannelText(const CompositeChannel& channel) const = 0;
    virtual bool ReportsExposure() const { return false; }
    virtual CompositeResult ResultOf(PackedDib image, const PixelScale& pixelScale) const = 0;
    virtual void UpdateControls();

    void FillChannelLists();
    void OnChannelsChanged(); // lists, controls and the result follow
    void SendResult(PackedDib image, const PixelScale& live = {});
    void ExportChannel(const CompositeChannel& channel);
    CompositeChannel* GetSelectedChannel(); // the first of several
    bool HasOneSelected() const;
    bool HasComposedImage() const;
    void AddItem(QMenu& menu, const QString& text, bool enabled, std::function<void()> action);

    bool eventFilter(QObject* watched, QEvent* event) override;

    Shell& m_shell;
    const DyeFiles m_dyeFiles;
    Composition m_composition;
    CompositeWindows m_windows;
    CListCtrlEx* m_list;
    AdjustBox* m_adjust;
    QPushButton *m_add, *m_dye;

private:
    QLayout* MakeButtons();
    CompositeAdjustment* AdjustmentInUse();
    void Adjust(const CompositeAdjustment& adjustment);
    void BestFit();
    QByteArray CurrentPreset() const;
    IntSetting SizeSetting(int which, int defaultValue) const;
    void RestoreSize();

    const Mode m_mode;
    const DyeNameMap m_dyeTable;
    PresetStore m_presets;
    bool m_open = true;
};
