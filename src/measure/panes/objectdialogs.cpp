/*
 * Lets the user edit the one property that a text or a scale bar has to offer here: its wording or
 * its length. EditProperties picks the dialog by the object's type, takes the result back only
 * after OK, and notifies the document only if something has changed. A scale bar has its length
 * either in pixels or in metres, and AskLength chooses between the two dialogs accordingly.
 */
#include "measure/panes/objectdialogs.h"

#include "base/failure.h"
#include "measure/calibration/unitcombo.h"
#include "measure/objects/scalebar.h"
#include "measure/objects/text.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>

using namespace Qt::StringLiterals;

CTextDlg::CTextDlg(QWidget* parent, const QString& text) : QDialog(parent), m_edit(new QPlainTextEdit(text))
{
    setWindowTitle(u"Text"_s);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_edit);
    layout->addWidget(MakeOkCancel(this));
    m_edit->moveCursor(QTextCursor::End);
    // Tab moves on to the buttons instead of entering a tab character.
    m_edit->setTabChangesFocus(true);
    resize(420, 200);
    glossan_dialog(this, "IDD_TEXT");
}

QString CTextDlg::Text() const
{
    return m_edit->toPlainText();
}

namespace {

// The unit in which a length is offered: the current one, or where that is the pixel, the first in which it is 1 at
// least.
int UnitFor(const UnitTable& units, double metres)
{
    // Unit 0 is the pixel, which cannot express metres, so the search starts at 1. Factors are
    // units per metre: 0.0005 m gives 0.5 with a factor of 1000 and is passed over, but 500 with a
    // factor of 1000000, which is taken. A length too small for all units gets unit 1.
    if (units.currentUnit > 0) return units.currentUnit;
    for (size_t i = 1; i < units.units.size(); ++i)
        if (metres * units.units[i].factor >= 1) return int(i);
    return 1;
}

} // namespace

CScalebarlenDlg::CScalebarlenDlg(QWidget* parent, const UnitTable& units, double metres)
    : QDialog(parent), m_metres(metres), m_length(MakeRealNumberEdit()), m_unit(new CUnitCombo(units))
{
    setWindowTitle(u"Scale Bar"_s);
    m_shownUnit = UnitFor(units, metres);
    // Text and unit are remembered as shown, so that accept() can tell whether the user has
    // changed either.
    m_shownText = units.FormatUnitValue(metres, m_shownUnit);
    m_length->SetText(m_shownText);
    // The combo box has no row for the pixel, so its rows are one behind the unit table: unit 1 is
    // row 0.
    m_unit->setCurrentIndex(m_shownUnit - 1);

    auto* form = new QFormLayout(this);
    auto* row = new QHBoxLayout;
    row->addWidget(m_length, 1);
    row->addWidget(m_unit, 1);
    auto* label = new QLabel(u"&Length:"_s);
    label->setBuddy(m_length);
    form->addRow(label, row);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    form->addRow(buttons);
    connect(m_length, &CNumEdit::TextEdited, this, &CScalebarlenDlg::OnInputChanged);
    // Gives the OK button its first state, as no edit has been signalled yet.
    OnInputChanged();
    glossan_dialog(this, "IDD_SCALEBARLEN");
}

void CScalebarlenDlg::OnInputChanged()
{
    m_ok->setEnabled(!m_length->IsEmpty());
}

void CScalebarlenDlg::accept()
{
    Guarded([this] {
        // The text is rounded, so an untouched length must not be read back from it. With two
        // decimals, 0.0123456 m appears as 12.35 mm and would return as 0.01235 m. After an edit,
        // the number is divided by the factor: 12.5 mm becomes 0.0125 m.
        const bool edited = m_length->text() != m_shownText || m_unit->Index() != m_shownUnit;
        m_length->setFocus();
        const double metres = edited ? m_length->Commit() / m_unit->Unit()->factor : m_metres;
        // Refuses zero and negative lengths. The exception skips QDialog::accept(), so the dialog
        // stays open and m_metres keeps its former value.
        if (metres <= std::numeric_limits<double>::epsilon()) throw Failure("ids_inputv");
        m_metres = metres;
        QDialog::accept();
    });
}

CScalebarpxdlg::CScalebarpxdlg(QWidget* parent, int pixels)
    : QDialog(parent), m_pixels(new CNumEdit(10, 10000, CNumEdit::Policy::Refuse))
{
    setWindowTitle(u"Scale Bar"_s);
    m_pixels->SetText(QString::number(pixels));
    m_pixels->SetSuffix(u"Pixels"_s);
    auto* form = new QFormLayout(this);
    form->addRow(u"&Length:"_s, m_pixels);
    form->addRow(MakeOkCancel(this));
    setMinimumWidth(280); // for its title
    glossan_dialog(this, "IDD_SCALEBARPX");
}

int CScalebarpxdlg::Pixels() const
{
    return m_pixels->GetInt();
}

// A positive pixel count means that the length is given in pixels; otherwise the metres count.
// Only the value that was asked for is written, and neither is on cancel.
bool AskLength(QWidget* parent, const UnitTable& units, int& pixels, double& metres)
{
    if (pixels > 0) {
        CScalebarpxdlg dialog(parent, pixels);
        if (dialog.exec() != QDialog::Accepted) return false;
        pixels = dialog.Pixels();
    } else {
        CScalebarlenDlg dialog(parent, units, metres);
        if (dialog.exec() != QDialog::Accepted) return false;
        metres = dialog.Metres();
    }
    return true;
}

void EditProperties(QWidget* parent, CMeasureDoc& doc, Mobj& object)
{
    // The objects of a live picture go when its resolution changes, also behind a dialog.
    if (auto* text = dynamic_cast<Text*>(&object)) {
        CTextDlg dialog(parent, text->GetText());
        const bool isAccepted = dialog.exec() == QDialog::Accepted;
        // Contains() has to be asked before the text is used again, since the object may have been
        // deleted while the dialog was open.
        if (!isAccepted || !doc.Contains(object) || dialog.Text() == text->GetText()) return;
        text->SetText(dialog.Text());
    } else if (auto* bar = dynamic_cast<Scalebar*>(&object)) {
        // The dialog works on copies, as the bar itself may be gone before it returns.
        int pixels = bar->lengthPixels;
        double metres = bar->lengthMetres;
        const bool isAccepted = AskLength(parent, doc.Scene().settings.units, pixels, metres);
        // Comparing the metres exactly works because the dialog returns an unedited length bit for
        // bit.
        if (!isAccepted || !doc.Contains(object) || (pixels == bar->lengthPixels && metres == bar->lengthMetres))
            return;
        bar->lengthPixels = pixels;
        bar->lengthMetres = metres;
    } else {
        return;
    }
    // Reached only after a real change, so opening a dialog and confirming it unchanged does not
    // notify the document.
    doc.NotifyChanged(object);
}
