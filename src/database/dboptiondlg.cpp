#include "database/dboptiondlg.h"

#include "database/core/celltext.h"
#include "database/core/settings.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {
constexpr int kListedDateFormats = 8; // the ninth is the same as the eighth

QWidget* MakeOptionGroup(const QString& title, const QString& label, QWidget* field)
{
    auto* group = new QGroupBox(title);
    (new QFormLayout(group))->addRow(label, field);
    return group;
}
} // namespace

CDbOptionDlg::CDbOptionDlg(QWidget* parent, Profile& profile)
    : QDialog(parent), m_profile(profile), m_sqlMode(new QRadioButton(u"&SQL mode, use the SQL LIKE syntax"_s)),
      m_decimals(new QComboBox), m_dateFormat(new QComboBox)
{
    setWindowTitle(u"Options"_s);
    m_sqlMode->setObjectName(u"sqlMode"_s);
    m_decimals->setObjectName(u"decimals"_s);
    m_dateFormat->setObjectName(u"dateFormat"_s);
    for (int decimals = 0; decimals <= kDbDecimals.max; ++decimals)
        m_decimals->addItem(QString::number(decimals));
    m_decimals->setCurrentIndex(profile.Get(kDbDecimals));
    for (int format = 0; format < kListedDateFormats; ++format)
        m_dateFormat->addItem(DbFormats{.dbDateFormat = format}.DatePattern().toUpper());
    m_dateFormat->setCurrentIndex(std::min(profile.Get(kDbDateFormat), kListedDateFormats - 1));

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(MakeSearchGroup());
    rows->addWidget(MakeOptionGroup(u"Floating point number"_s, u"&Decimal places:"_s, m_decimals));
    rows->addWidget(MakeOptionGroup(u"Date"_s, u"&Format:"_s, m_dateFormat));
    rows->addWidget(MakeOkCancel(this));
    rows->setSizeConstraint(QLayout::SetFixedSize);
    glossan_dialog(this, "IDD_DBOPTION");
}

QWidget* CDbOptionDlg::MakeSearchGroup()
{
    auto* group = new QGroupBox(u"Text Search Mode"_s);
    auto* normalMode = new QRadioButton(u"&Normal mode, use * as the wildcard"_s);
    auto* syntax = new QLabel(glossan_string("ids_sqllike"));
    syntax->setIndent(style()->pixelMetric(QStyle::PM_ExclusiveIndicatorWidth) +
                      style()->pixelMetric(QStyle::PM_RadioButtonLabelSpacing));
    auto* rows = new QVBoxLayout(group);
    rows->addWidget(normalMode);
    rows->addWidget(m_sqlMode);
    rows->addWidget(syntax);
    (m_profile.Get(kDbSqlSearch) ? m_sqlMode : normalMode)->setChecked(true);
    return group;
}

void CDbOptionDlg::accept()
{
    m_profile.Set(kDbDateFormat, m_dateFormat->currentIndex());
    m_profile.Set(kDbDecimals, m_decimals->currentIndex());
    m_profile.Set(kDbSqlSearch, m_sqlMode->isChecked());
    QDialog::accept();
}
