// Range and threshold: levels that are chosen on the image's histogram.
#include "process/adjust/launchers.h"

#include "image/dib.h"
#include "process/adjust/levelctrls.h"
#include "process/imagemenu.h"
#include "process/previewdlg.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"
#include "widgets/progressdlg.h"

#include <QHBoxLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

// What a dialog needs to know of the image: its histograms, and the levels of Best Fit.
template <class Levels> struct Survey {
    LevelHistograms histograms;
    Levels bestFit;
};

template <class Levels>
Survey<Levels> SurveyImage(Shell& shell, const char* text, const PackedDib& image, Levels (*bestFit)(const PackedDib&))
{
    return RunWithProgress(shell.GetServices().jobs, shell.Window(), StepName(text), [=](Progress&) {
        return Survey<Levels>{CountLevelHistograms(image), bestFit(image)};
    });
}

CNumEdit* AddLevelEdit(QBoxLayout& row, const char* name, const QString& text, const CLevelPlot& plot, int level)
{
    auto* edit = new CNumEdit(0, plot.TopLevel(), CNumEdit::Policy::Undo);
    edit->setObjectName(QLatin1String(name));
    edit->SetValue(level);
    auto* label = new QLabel(text);
    label->setBuddy(edit);
    row.addWidget(label);
    row.addWidget(edit);
    return edit;
}

class CRangeDlg : public CPreviewDlg {
public:
    CRangeDlg(QWidget* parent, PreviewSession& session, const Survey<LevelRange>& survey)
        : CPreviewDlg(parent, "IDD_RANGE", u"Range"_s, session), m_plot(new CRangeCtrl(survey.histograms))
    {
        auto* row = new QHBoxLayout;
        Content()->addLayout(row);
        Content()->addWidget(m_plot, 1);
        m_low = AddLevelEdit(*row, "low", u"&Low:"_s, *m_plot, 0);
        m_high = AddLevelEdit(*row, "high", u"&High:"_s, *m_plot, m_plot->TopLevel());
        row->addStretch();
        AddButton(*row, "bestfit", u"Best Fit"_s, [this, range = survey.bestFit] { Choose(range); });
        AddButton(*row, "invert", u"Invert"_s, [this] { Session().Preview(InPlace(DibInvert)); }); // only to look at
        AddButton(*row, "update", u"Update"_s, [this] { Preview(); });
        AddButton(*row, "reset", u"Reset"_s, [this] { Choose({0, m_plot->TopLevel()}); });

        connect(m_plot, &CRangeCtrl::Changed, this, &CRangeDlg::Preview);
        connect(m_plot, &CRangeCtrl::Dragged, this, &CRangeDlg::ShowLevels);
        // The fields change places only when the typing is over: on its way to 200, high is 2.
        for (CNumEdit* edit : {m_low, m_high}) {
            connect(edit, &CNumEdit::ValueChanged, this,
                    [this] { m_plot->SetRange(m_low->GetInt(), m_high->GetInt()); });
            connect(edit, &CNumEdit::editingFinished, this, &CRangeDlg::ShowLevels);
            connect(edit, &CNumEdit::Stepped, this, &CRangeDlg::ShowLevels);
        }
    }

    void Record()
    {
        const auto [low, high] = m_plot->Range();
        Session().Apply(StepName("ids_pdrange", u"%1 %2"_s.arg(low).arg(std::max(high, low + 1))), Routine());
    }

private:
    ImageRoutine Routine() const
    {
        return InPlace([range = m_plot->Range()](PackedDib& image) { return DibMapRange(image, range); });
    }

    void Preview() { Session().Preview(Routine()); }

    void Choose(LevelRange range)
    {
        if (range == m_plot->Range()) Preview(); // in place of the inverted image
        m_plot->SetRange(range.low, range.high);
        ShowLevels();
    }

    void ShowLevels()
    {
        const QSignalBlocker lowBlocker(m_low), highBlocker(m_high);
        m_low->SetValue(m_plot->Range().low);
        m_high->SetValue(m_plot->Range().high);
    }

    CRangeCtrl* m_plot;
    CNumEdit *m_low, *m_high;
};

class CThresholdDlg : public CPreviewDlg {
public:
    CThresholdDlg(QWidget* parent, PreviewSession& session, const Survey<int>& survey)
        : CPreviewDlg(parent, "IDD_THRESHOLD", u"Binary"_s, session), m_plot(new CThresholdCtrl(survey.histograms))
    {
        auto* row = new QHBoxLayout;
        Content()->addLayout(row);
        Content()->addWidget(m_plot, 1);
        m_edit = AddLevelEdit(*row, "threshold", u"&Threshold:"_s, *m_plot, survey.bestFit);
        row->addStretch();
        AddButton(*row, "bestfit", u"Best Fit"_s, [this, level = survey.bestFit] { m_edit->SetValue(level); });

        connect(m_plot, &CThresholdCtrl::Dragged, m_edit, &CNumEdit::SetValue);
        connect(m_edit, &CNumEdit::ValueChanged, this, &CThresholdDlg::Preview);
        Preview();
    }

    int Threshold() const { return m_edit->GetInt(); }

private:
    void Preview()
    {
        m_plot->SetThreshold(Threshold());
        Session().Preview(InPlace([level = Threshold()](PackedDib& image) { return DibBinarize(image, level); }));
    }

    CThresholdCtrl* m_plot;
    CNumEdit* m_edit;
};

} // namespace

void RunRangeDialog(const Target& target)
{
    PreviewSession session(target.shell, *target.view);
    CRangeDlg dialog(target.shell.Window(), session,
                     SurveyImage(target.shell, "ids_pdrange", session.Source(), DibAutoRange));
    if (dialog.exec() == QDialog::Accepted) dialog.Record();
}

void RunBinaryDialog(const Target& target)
{
    PreviewSession session(target.shell, *target.view);
    CThresholdDlg dialog(target.shell.Window(), session,
                         SurveyImage(target.shell, "ids_pdbinary", session.Source(), DibMedianLuminance));
    if (dialog.exec() == QDialog::Accepted)
        session.Apply(StepName("ids_pdbinary", QString::number(dialog.Threshold())));
}
