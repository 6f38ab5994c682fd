#pragma once

#include "harduse/picturearchive.h"
#include "programuser.h"

#include <QFileDialog>
#include <QUrl>

// The whole program for a user who has a home folder of his own, with a few pictures and videos in it. Failures are
// message boxes, as they are for him, and no other program is started.
class Workplace : public QObject, public ProgramUser {
    Q_OBJECT
public:
    static constexpr int kPictures = 3;
    enum class With { Nothing, Accounts, Database }; // where the user is logged in; see OpenDatabase

    explicit Workplace(bool astronomy, With with = With::Nothing);
    ~Workplace() override;
    void Terminate(bool isLogout = false)
    {
        window->program->Terminate(isLogout);
        QApplication::exit();
    }
    void Exit(); // what follows the last window

    bool IsAstronomy() const { return m_astronomy; }
    Calibration& GetCalibration() { return window->program->GetCalibration(); }

    void Choose(const char* text); // the command with this "ids_" key, once it is enabled
    void Choose(CommandId id);
    void Click(const QWidget& parent, const QString& button); // by its object name or its text
    void DrawLine();                                          // in the window in front

    // Each brings its window to the front.
    static PackedDib Picture(int number); // neighbours overlap
    void OpenPicture(int number);         // one that has no file
    void OpenFile(const QString& path);
    void OpenCamera(const QString& id = {}); // a small part of its sensor; empty: the usual one of the edition
    void OpenBrowser();                      // these two with all images selected
    void OpenStrip();
    void ConnectDatabase();
    void OpenDatabase(); // also waits for its records, selects the first, and points at the file in it
    void OpenLog();

    void Unplug(); // returns when the program has noticed
    bool HasArchive() const { return m_archive != nullptr; }
    PictureArchive& Archive() { return *m_archive; }

    QString Path(const QString& name) const { return m_home.filePath(name); }
    QString Samples() const; // the folder, whose name is markup as those of its pictures are
    QString Sample(int number) const;
    QString Video(const char* type) const { return Path(QStringLiteral("video.") + QLatin1String(type)); }
    QStringList Files(const QString& folder) const; // all that lie below this folder of the home

    // What the user does in the dialogs that come up, but for those of progress. At first he confirms the modal ones.
    std::function<void(QDialog&)> onDialog;
    void Confirm(QDialog& dialog); // with OK, Save or Finish; what is saved goes to the folder "saved"
    void Type(QFileDialog& dialog, const QString& path);
    QStringList warnings; // the texts of all that were shown
    void ForgetWarnings(const char* key);

    Q_INVOKABLE void OpenOutside(const QUrl&) {}

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void MakeSamples();
    void InstallStockFiles();

    const bool m_astronomy;
    const std::unique_ptr<PictureArchive> m_archive; // before all that has threads
    QTemporaryDir m_home;
    QList<std::pair<const char*, QByteArray>> m_environment; // as it was
    const QString m_startFolder = QDir::currentPath();
    int m_saved = 0;
};
