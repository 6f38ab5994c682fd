#include "capture/record/finishfiles.h"

#include "capture/record/timelapse.h"
#include "platform/glossan/glossan.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QLabel>
#include <QProgressBar>
#include <QVBoxLayout>

namespace {

// It can't be closed: what it tells of would be lost.
class SavingDlg : public QDialog {
public:
    SavingDlg()
    {
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(&m_what);
        layout->addWidget(&m_bar);
        m_bar.setMinimumWidth(fontMetrics().averageCharWidth() * 60);
        m_bar.setRange(0, 0); // only shows that something goes on
        setWindowFlag(Qt::WindowCloseButtonHint, false);
    }
    void Show(const QString& what)
    {
        m_what.setText(what);
        show();
    }
    void reject() override {}

private:
    QLabel m_what;
    QProgressBar m_bar;
};

} // namespace

void FinishFiles(const Timelapse& timelapse, const LiveCamera& camera)
{
    constexpr int kMoment = 400, kRefresh = 50;
    if (!timelapse.IsBusy() && !camera.IsStopping()) return;
    SavingDlg dialog;
    QEventLoop loop;
    QElapsedTimer since;
    since.start();
    QTimer timer;
    timer.callOnTimeout([&] {
        const int shots = timelapse.Waiting();
        if (!timelapse.IsBusy() && !camera.IsStopping()) return loop.quit();
        if (since.elapsed() < kMoment) return;
        dialog.Show(shots > 0 ? glossan_string("ids_tlsaving", {QString::number(shots)})
                              : glossan_string("ids_recordsaving"));
    });
    timer.start(kRefresh);
    loop.exec();
}
