#include "process/choicedlg.h"

#include "base/packeddib.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QRadioButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

CChoiceDlg::CChoiceDlg(QWidget* parent, const char* name, const QString& title, const QList<Choice>& choices, int value)
    : QDialog(parent), m_choices(new QButtonGroup(this)), m_initial(value)
{
    setWindowTitle(title);
    auto* layout = new QVBoxLayout(this);
    for (const Choice& choice : choices) {
        auto* button = new QRadioButton(choice.text);
        button->setObjectName(u"choice%1"_s.arg(choice.value));
        button->setChecked(choice.value == value);
        button->setMinimumWidth(fontMetrics().averageCharWidth() * 36); // room for the title
        m_choices->addButton(button, choice.value);
        layout->addWidget(button);
        if (button->isChecked()) button->setFocus();
    }
    layout->addWidget(MakeOkCancel(this));
    layout->setSizeConstraint(QLayout::SetFixedSize);
    glossan_dialog(this, name);
}

int CChoiceDlg::Value() const
{
    return m_choices->checkedButton() ? m_choices->checkedId() : m_initial;
}

CColorBitsDlg::CColorBitsDlg(QWidget* parent, int bits)
    : CChoiceDlg(parent, "IDD_COLORBITS", u"Change Color Bits"_s,
                 {{u"1 Bit"_s, 1}, {u"8 Bits"_s, 8}, {u"24 Bits"_s, 24}}, bits)
{
}

CClrQuantDlg::CClrQuantDlg(QWidget* parent, int bits)
    : CChoiceDlg(parent, "IDD_CLRQUANT", u"Color Bits"_s, {{u"1 bit"_s, 1}, {u"8 bits"_s, 8}, {u"24 bits"_s, 24}},
                 bits == 1 || bits == 8                   ? bits
                 : PixelKindOf(bits) == PixelKind::Gray16 ? 8
                                                          : 24)
{
}

CColorDlg::CColorDlg(QWidget* parent)
    : CChoiceDlg(parent, "IDD_COLORSELECT", u"Select Color"_s, {{u"Red"_s, 1}, {u"Green"_s, 2}, {u"Blue"_s, 3}}, 1)
{
}
