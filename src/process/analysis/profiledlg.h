#pragma once

#include "image/lineprofile.h"

#include <QDialog>
#include <QFile>
#include <QPointer>
#include <optional>

class CGraphBase;
class CScopeView;
class QToolBar;
class Shell;
struct FileType;

// The intensities along the selected line, polyline or polygon of the view in front, also of a moving picture. There is
// one for the program; closing only hides it.
class CProfileDlg : public QDialog {
    Q_OBJECT
public:
    explicit CProfileDlg(Shell& shell);

    void SetProfileDlgView(CScopeView* view); // only while it is visible
    void reject() override;

private:
    QToolBar* MakeToolBar();
    void DetachProfileDlgView();
    void UpdateProfile();
    void UpdateToolbarState();
    bool IsMoving() const;

    QString PathBesideImage(const QString& extension);
    QString AskPath(const FileType& type); // proposes that; empty: cancelled
    void CopyPicture();
    void OpenPicture();
    void SavePicture();
    void ExportToExcel();
    void ExportText();
    void ToggleRecording();
    void AppendRecord();
    void StopRecording();
    void ChooseBackground();
    void ToggleStatistics();

    Shell& m_shell;
    CGraphBase* m_graph;
    QAction *m_excel, *m_export, *m_record, *m_statistics;
    QPointer<CScopeView> m_view, m_sampledView;
    QList<QMetaObject::Connection> m_viewChanges;
    std::optional<ProfileLine> m_line; // that was sampled last
    bool m_tipPending = true;
    std::shared_ptr<QFile> m_recordFile; // null: nothing is recorded
    QPointer<CScopeView> m_recordView;
    QMetaObject::Connection m_recordViewGone;
};

// Shows the one dialog, for that view.
void ShowProfileDialog(Shell& shell, CScopeView* view);
