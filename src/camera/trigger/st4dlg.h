#pragma once

#include <QDialog>
#include <QPointer>

class CNumEdit;
class CommandTable;
class LiveCamera;
class Profile;

// Sends pulses through the camera's guide port by hand, to test the wiring of the mount. Modeless; it deletes itself,
// and no pulse outlasts it.
class CSt4Dlg : public QDialog {
public:
    CSt4Dlg(QWidget* parent, Profile& profile, LiveCamera& camera);
    ~CSt4Dlg() override;

private:
    void OnDirection(int direction);
    void OnStop();
    void EnableDirections();

    Profile& m_profile;
    const QPointer<LiveCamera> m_camera;
    CNumEdit* m_duration;
    QList<QWidget*> m_directions;
};

void RegisterGuidePort(CommandTable& table, LiveCamera& camera);
