/*
 * Runs the curves dialog: an editor for four tone curves with tools for the grid, the channel and
 * the mode, and a live preview on the image. The controls write into one CurveSettings that the
 * dialog and the editor share, and then call Preview, which rebuilds the tables and hands the
 * session a routine. Apply and OK go through Record, which makes the current curves a step instead
 * of a preview. The session is created before the dialog and must outlive it.
 */
#include "process/adjust/launchers.h"

#include "image/dib.h"
#include "process/adjust/curve3ctrl.h"
#include "process/imagemenu.h"
#include "process/previewdlg.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QHBoxLayout>

using namespace Qt::StringLiterals;

namespace {

class CCurve3Dlg : public CPreviewDlg {
public:
    // The editor keeps a reference to m_settings, which must be declared before m_editor so that
    // it is constructed first.
    CCurve3Dlg(QWidget* parent, PreviewSession& session)
        : CPreviewDlg(parent, "IDD_CURVE", u"Curve"_s, session), m_editor(new CCurve3Ctrl(m_settings))
    {
        auto* tools = new QHBoxLayout;
        tools->setSpacing(0);
        tools->addWidget(MakeGridBox());
        tools->addStretch();
        AddChannels(*tools);
        tools->addStretch();
        AddModes(*tools);

        auto* buttons = new QVBoxLayout;
        AddButton(*buttons, "reset", u"Reset"_s, [this] {
            m_settings.Reset();
            Preview();
        });
        AddButton(*buttons, "apply", u"Apply"_s, [this] {
            // Nothing is recorded when a curve can't be traced. The dialog stays open in either
            // case.
            if (m_settings.ComputeCurveTables()) Record();
        });
        buttons->addStretch();

        auto* grid = new QGridLayout;
        grid->addWidget(m_editor, 0, 0);
        grid->addLayout(buttons, 0, 1);
        grid->addLayout(tools, 1, 0);
        Content()->addLayout(grid);
        layout()->setSizeConstraint(QLayout::SetFixedSize);
        connect(m_editor, &CCurve3Ctrl::Edited, this, &CCurve3Dlg::Preview);
    }

    // Always from the image as it was when the dialog opened.
    void Record()
    {
        // After OK no preview need have come first, so the tables are built here. A curve that
        // can't be traced keeps its last table.
        m_settings.ComputeCurveTables();
        Session().Apply(StepName("ids_pdcurve"), Routine());
    }

private:
    QCheckBox* MakeGridBox()
    {
        auto* box = new QCheckBox(u"Grid"_s);
        box->setChecked(m_settings.grid);
        connect(box, &QCheckBox::toggled, this, [this](bool on) {
            m_settings.grid = on;
            m_editor->update();
        });
        return box;
    }

    // The first of a group is chosen.
    static QToolButton* AddTool(QLayout& row, QButtonGroup& group, const char* name, const QIcon& icon,
                                const QString& tip)
    {
        auto* button = new QToolButton;
        button->setObjectName(QLatin1String(name));
        button->setIcon(icon);
        button->setToolTip(tip);
        button->setCheckable(true);
        // Must be asked before the button joins the group, while the first one still finds it
        // empty.
        button->setChecked(group.buttons().isEmpty());
        // The id is the number of buttons already in the group, so it counts from 0 in the order
        // of the calls. The handlers use it directly as a channel index or cast it to a Mode; a
        // new order of buttons would change what they choose.
        group.addButton(button, int(group.buttons().size()));
        row.addWidget(button);
        return button;
    }

    void AddChannels(QLayout& row)
    {
        const PackedDib& image = Session().Source();
        // Without separate channels the four buttons are disabled, and the channel stays at 0,
        // where the first button is checked.
        const bool hasChannels = image.BitCount() >= 8 && DibIsColor(image); // others go through the first curve only
        const auto add = [&](const char* name, const QColor& color, const QString& tip) {
            AddTool(row, m_channels, name, ColorSwatch(color, *this, {14, 14}), tip)->setEnabled(hasChannels);
        };
        add("all", Qt::white, u"All channels"_s);
        add("red", Qt::red, u"Red"_s);
        add("green", Qt::green, u"Green"_s);
        add("blue", Qt::blue, u"Blue"_s);
        connect(&m_channels, &QButtonGroup::idClicked, this, [this](int channel) {
            m_settings.channel = channel;
            Preview();
        });
    }

    void AddModes(QLayout& row)
    {
        AddTool(row, m_modes, "points", ProgramIcon("draw-bezier-curves"), u"Curve through points"_s);
        AddTool(row, m_modes, "freehand", ProgramIcon("draw-freehand"), u"Freehand"_s);
        connect(&m_modes, &QButtonGroup::idClicked, this, [this](int mode) {
            m_settings.mode = CurveSettings::Mode(mode);
            Preview();
        });
    }

    ImageRoutine Routine() const
    {
        // The routine gets its own copy of the tables, so later edits in the dialog don't alter
        // one that was already handed over.
        return InPlace([tables = m_settings.Tables()](PackedDib& image) { return DibApplyCurves(image, tables); });
    }

    void Preview()
    {
        m_editor->update();
        // The editor is redrawn in any case, but when a curve can't be traced the session is not
        // given a new preview.
        if (m_settings.ComputeCurveTables()) Session().Preview(Routine());
    }

    CurveSettings m_settings;
    CCurve3Ctrl* m_editor;
    QButtonGroup m_channels, m_modes;
};

} // namespace

void RunCurveDialog(const Target& target)
{
    // Declared first, so it is destroyed after the dialog that refers to it. Record runs after
    // exec has returned, while both still exist.
    PreviewSession session(target.shell, *target.view);
    CCurve3Dlg dialog(target.shell.Window(), session);
    if (dialog.exec() == QDialog::Accepted) dialog.Record();
}
