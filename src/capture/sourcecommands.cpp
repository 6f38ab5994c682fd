#include "base/answer.h"
#include "capture/live/livecamera.h"
#include "capture/live/videoframe.h"
#include "capture/register.h"
#include "capture/sourcedlg.h"
#include "files/formats/naming.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "platform/trelm/streamaddress.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/filedialogs.h"
#include "widgets/progressdlg.h"

using namespace Qt::StringLiterals;

// The live sources that aren't in the list of cameras.

namespace {

constexpr TextSetting kVideoFolder{"Broadcast", "VideoFolder"}; // empty: that of the recordings

// While a server takes its time to answer. Closes with the end of the waiting; Cancel ends it at once.
class ConnectingDlg : public CProgressDlg {
public:
    ConnectingDlg(QWidget* parent, LiveCamera& camera, const QString& name)
        : CProgressDlg(parent, glossan_string("ids_connecting", {name})), m_camera(camera)
    {
        for (const auto end : {&LiveCamera::Opened, &LiveCamera::Closed})
            connect(&camera, end, this, [this] {
                Finish();
                deleteLater();
            });
    }
    void reject() override
    {
        Guarded([this] { m_camera.Close(); });
    }

private:
    LiveCamera& m_camera;
};

void OpenBroadcast(Shell& shell, LiveCamera& camera)
{
    COpenBroadcastDlg dialog(shell.GetServices().profile, shell.Window());
    if (dialog.exec() != QDialog::Accepted || !MayEndLivePicture(shell, ViewEnd::Restarted)) return;
    const QString name = PublicAddress(dialog.Address());
    camera.Open({QString::fromLatin1(dialog.Address().toEncoded()), name});
    if (camera.IsOpening()) new ConnectingDlg(shell.Window(), camera, name);
}

void OpenVideoSource(Shell& shell, LiveCamera& camera)
{
    Profile& profile = shell.GetServices().profile;
    const QString folder =
        AnswerOr(QString(), [last = profile.Get(kVideoFolder), recordings = shell.GetNaming().GetRecordFolder(false)] {
            return QFileInfo(last).isDir() || !QDir().mkpath(recordings) ? last : recordings;
        });
    const QString filter = FileFilter(glossan_string("ids_videos"), VideoExtensions() + QStringList(u"ser"_s));
    const QString path = AskOpenPath(shell.Window(), glossan_string("ids_openvideosource"), {folder}, filter);
    if (path.isEmpty()) return;
    profile.Set(kVideoFolder, QFileInfo(path).path());
    if (MayEndLivePicture(shell, ViewEnd::Restarted)) camera.Open({path, path});
}

} // namespace

void RegisterSourceCommands(CommandTable& table, LiveCamera& camera)
{
    const auto isFree = [&camera](const Target&) { return !camera.IsOpen(); };
    table.Add(Command{.id = {CommandOwner::MainFrame, 30202},
                      .text = "ids_menuopenbroadcast",
                      .menu = "file",
                      .order = 112,
                      .run = [&camera](const Target& target) { OpenBroadcast(target.shell, camera); },
                      .enabled = isFree,
                      .icon = "network-connect"});
    table.Add(Command{.id = {CommandOwner::MainFrame, 33172},
                      .text = "ids_menuopenvideosource",
                      .menu = "file",
                      .order = 114,
                      .run = [&camera](const Target& target) { OpenVideoSource(target.shell, camera); },
                      .enabled = isFree,
                      .icon = "video-x-generic"});
}
