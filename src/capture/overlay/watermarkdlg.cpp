#include "capture/overlay/watermarkdlg.h"

#include "capture/overlay/videooverlay.h"
#include "capture/pages/pagedialog.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kTransparency{"Water", "Transparnet", 50}; // only its low byte counts
constexpr int kMaxTransparency = 99;

CNumEdit* AddNumber(QFormLayout& form, const QString& label, CNumEdit* edit, double value, const QString& unit)
{
    edit->SetValue(value);
    edit->SetSuffix(unit);
    edit->selectAll();
    form.addRow(label, edit);
    return edit;
}

bool Ask(QDialog& dialog, QFormLayout& form, const QString& title, const char* name)
{
    dialog.setWindowTitle(title);
    dialog.setMinimumWidth(dialog.fontMetrics().averageCharWidth() * 56); // room for the title
    form.addRow(MakeOkCancel(&dialog));
    glossan_dialog(&dialog, name);
    return dialog.exec() == QDialog::Accepted;
}

} // namespace

CWatermarkDlg::CWatermarkDlg(QWidget* parent, Profile& profile, VideoOverlay& overlay)
    : QDialog(parent), m_profile(profile), m_overlay(overlay), m_path(new CPathEdit(CPathEdit::Kind::OpenFile)),
      m_transparency(new CNumEdit(0, kMaxTransparency, CNumEdit::Policy::Refuse))
{
    setWindowTitle(u"Video Watermark"_s);
    const auto text = [](const QString& english) { return glossan_dlgtext("IDD_WATERMARK", english); };
    const QStringList filters{FileFilter(glossan_string("ids_allsupported"), {u"bmp"_s, u"dxf"_s, u"dwg"_s}),
                              FileFilter(text(u"Bitmap Files"_s), {u"bmp"_s}),
                              FileFilter(text(u"Drawing Exchange Format"_s), {u"dxf"_s}),
                              FileFilter(text(u"AutoCAD Files"_s), {u"dwg"_s}), AllFiles()};
    m_path->SetFilter(filters.join(u";;"_s));
    m_path->SetPath(overlay.WatermarkPath());
    m_transparency->SetFailureKeys("ids_outofrange", "ids_outofrange");
    auto* form = new QFormLayout(this);
    form->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    form->addRow(u"&File:"_s, m_path);
    AddNumber(*form, u"&Transparency:"_s, m_transparency, std::min(profile.Get(kTransparency) & 0xff, kMaxTransparency),
              u"%"_s);
    form->addRow(MakeTip(u"A watermark is a bitmap (BMP) of 24 or 32 bits or a drawing (DXF).\n"
                         "Without a file it is removed.\n"
                         "With transparency 0, the color of a bitmap's top left pixel is left out.\n"
                         "Drawings have their true size where the video is calibrated.\n\n"
                         "In the video, Ctrl with the arrow keys moves the watermark, Ctrl+Home and "
                         "Ctrl+End rotate it. With Shift the steps are larger."_s));
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_WATERMARK");
}

void CWatermarkDlg::accept()
{
    Guarded([this] {
        const int transparency = qRound(m_transparency->Commit());
        const QString path = m_path->Path();
        m_path->setFocus(); // where a failure is mended
        try {
            m_overlay.trelm_set_water(
                path.isEmpty() ? nullptr : std::make_shared<WatermarkSource>(ReadWatermark(path, transparency)));
        } catch (const Failure& failure) {
            ShowMessage(this, FailureText(failure));
            if (!IsDrawingPath(path)) return;
        }
        m_profile.Set(kTransparency, transparency);
        QDialog::accept();
    });
}

void trelm_water_movedlg(VideoOverlay& overlay, QWidget* parent)
{
    constexpr int kFarthest = 32767;
    const QPoint now = overlay.trelm_water_move({});
    QDialog dialog(parent);
    auto* form = new QFormLayout(&dialog);
    const CNumEdit* x = AddNumber(*form, u"&X offset:"_s, new CNumEdit(-kFarthest, kFarthest), now.x(), u"px"_s);
    const CNumEdit* y = AddNumber(*form, u"&Y offset:"_s, new CNumEdit(-kFarthest, kFarthest), now.y(), u"px"_s);
    if (Ask(dialog, *form, u"Move Watermark"_s, "IDD_WATERMOVE"))
        overlay.trelm_water_move(QPoint(x->GetInt(), y->GetInt()) - now);
}

void trelm_water_rotatedlg(VideoOverlay& overlay, QWidget* parent)
{
    const int now = overlay.trelm_water_rotate(0);
    QDialog dialog(parent);
    auto* form = new QFormLayout(&dialog);
    const CNumEdit* angle = AddNumber(*form, u"&Angle:"_s, new CNumEdit(-360.0, 360.0, 1), now / 1000.0, u"°"_s);
    if (Ask(dialog, *form, u"Rotate Watermark"_s, "IDD_WATERROTATE"))
        overlay.trelm_water_rotate(qRound(angle->GetValue() * 1000) - now);
}
