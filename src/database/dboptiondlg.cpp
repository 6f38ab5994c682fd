#include "database/dboptiondlg.h"

#include "database/core/celltext.h"
#include "database/core/settings.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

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

CDbOptionDlg::CDbOptionDlg(QWidget* parent, Profile& profile) : QDialog(parent)
{
    setWindowTitle(u"Options"_s);
    auto* settings = new SettingControls(profile, this);
    QStringList counts, patterns;
    for (int count = 0; count <= kDbDecimals.max; ++count)
        counts << QString::number(count);
    for (int format = 0; format < kListedDateFormats; ++format)
        patterns << DbFormats{.dbDateFormat = format}.DatePattern().toUpper();
    QComboBox* decimals = settings->MakeList(counts, kDbDecimals);
    QComboBox* dateFormat = settings->MakeList(patterns, std::min(profile.Get(kDbDateFormat), kListedDateFormats - 1),
                                               [&profile](int format) { profile.Set(kDbDateFormat, format); });
    decimals->setObjectName(u"decimals"_s);
    dateFormat->setObjectName(u"dateFormat"_s);

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(MakeSearchGroup(*settings));
    rows->addWidget(MakeOptionGroup(u"Floating point number"_s, u"&Decimal places:"_s, decimals));
    rows->addWidget(MakeOptionGroup(u"Date"_s, u"&Format:"_s, dateFormat));
    rows->addWidget(MakeOkCancel(this));
    rows->setSizeConstraint(QLayout::SetFixedSize);
    glossan_dialog(this, "IDD_DBOPTION");
}

QWidget* CDbOptionDlg::MakeSearchGroup(SettingControls& settings)
{
    auto* group = new QGroupBox(u"Text Search Mode"_s);
    auto* normalMode = new QRadioButton(u"&Normal mode, use * as the wildcard"_s);
    auto* sqlMode = new QRadioButton(u"&SQL mode, use the SQL LIKE syntax"_s);
    sqlMode->setObjectName(u"sqlMode"_s);
    auto* syntax = new QLabel(glossan_string("ids_sqllike"));
    syntax->setIndent(style()->pixelMetric(QStyle::PM_ExclusiveIndicatorWidth) +
                      style()->pixelMetric(QStyle::PM_RadioButtonLabelSpacing));
    auto* rows = new QVBoxLayout(group);
    rows->addWidget(normalMode);
    rows->addWidget(sqlMode);
    rows->addWidget(syntax);
    normalMode->setChecked(true);
    settings.Bind(sqlMode, kDbSqlSearch);
    return group;
}
