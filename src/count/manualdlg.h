#pragma once

#include "count/counting.h"
#include "count/manuallayer.h"
#include "count/tooldlg.h"

#include <QPointer>
#include <span>

class CCountListCtrl;
class Shell;

// Counting by hand. There is one such dialog; it follows the image in front, and ends with the last one.
class CCountManualDlg : public CCountToolDlg {
    Q_OBJECT
public:
    CCountManualDlg(Shell& shell, Counting& counting, ManualCountLayer& layer);
    void done(int result) override;

private:
    void AttachView(ManualCountLayer& layer);
    void DetachView();
    void FollowFrontView();

    QLayout* MakeButtons();
    QPushButton* MakeExportButton();
    void ConnectList();
    CountManualClasses& Classes(); // throws Cancelled when the image has gone behind a dialog
    void OnChanged();              // the classes or the tool have changed
    void EnableButtons();
    void FillClassList();

    bool MayRemoveMarks(const QString& question, std::span<const CountManualClass> classes);
    bool MayRemoveSelectedMarks();
    void OnAddClass();
    void OnDeleteClass();
    void OnResetClass();
    void OnErase();
    void LoadPreset(const QByteArray& data);
    void ExportToExcel();
    void ExportToClipboard();
    void ExportManualCountImage();

    Shell& m_shell;
    Counting& m_counting;
    QPointer<ManualCountLayer> m_layer;
    ManualCountLayer::Tool m_tool;
    CCountListCtrl* m_list;
    QPushButton *m_delete, *m_reset, *m_erase, *m_export;
};
