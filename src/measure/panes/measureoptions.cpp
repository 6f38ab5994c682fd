/*
 * Provides the general and the angle unit page of the measurement options, and opens the sheet
 * that holds them. Both pages fill their fields from the current settings in the constructor,
 * report edits through Modified, and write nothing until Apply. Apply splits the fields between
 * two owners: the defaults for new objects go to Measuring, number format and angle unit to
 * Calibration.
 */
#include "measure/panes/measureoptions.h"

#include "measure/panes/measuring.h"
#include "platform/glossan/glossan.h"
#include "view/preferencessheet.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

// Mixes fields of MeasureDefaults and of UnitTable on one page, which is why it needs both owners.
// It keeps references to them, so they must outlive the page.
class CGeneralPage : public CPreferencePage {
public:
    // The two number fields are bounded to 3 to 10 and 4 to 144.
    CGeneralPage(Measuring& measuring, Calibration& calibration)
        : m_measuring(measuring), m_calibration(calibration), m_decimals(new QComboBox),
          m_spacing(new CNumEdit(3, 10, CNumEdit::Policy::Refuse)),
          m_labelSize(new CNumEdit(4, 144, CNumEdit::Policy::Refuse)), m_labelColor(new CColorButton),
          m_hideMoving(new QCheckBox(u"&Hide the label when moving the measurement object"_s)),
          m_showUnit(new QCheckBox(u"Dimensions with &unit"_s)),
          m_unitSpacing(new QCheckBox(
              u"Insert a &space between numerical value and unit symbol (\"12.34 mm\" or \"12.34mm\")"_s)),
          m_autoName(new QCheckBox(u"&Name the measurement object automatically"_s))
    {
        const UnitTable& units = calibration.Units();
        const MeasureDefaults& defaults = measuring.Settings().defaults;
        // The row is itself the number of decimals, both here and in Apply: the third entry, row
        // 2, means two decimals. The keys must stay in this order and without gaps from 0.
        for (const char* key : {"ids_decimal0", "ids_decimal1", "ids_decimal2", "ids_decimal3", "ids_decimal4",
                                "ids_decimal5", "ids_decimal6"})
            m_decimals->addItem(glossan_string(key));
        m_decimals->setCurrentIndex(units.decimals);
        m_spacing->setObjectName(u"spacing"_s);
        m_spacing->SetValue(defaults.freehandSpacing);
        m_labelSize->setObjectName(u"labelSize"_s);
        m_labelSize->SetValue(defaults.labelSize);
        // The default colour is offered as the automatic one, and a colour is set only where it
        // differs. A user who picks exactly the default thus finds the button on automatic the
        // next time.
        m_labelColor->SetAutomatic(QColor(MeasureDefaults().labelColor));
        if (defaults.labelColor != MeasureDefaults().labelColor) m_labelColor->SetColor(QColor(defaults.labelColor));
        m_hideMoving->setObjectName(u"hideMoving"_s);
        m_hideMoving->setChecked(defaults.hideMoving);
        m_showUnit->setChecked(units.showUnit);
        m_unitSpacing->setChecked(units.unitSpacing);
        m_autoName->setChecked(defaults.autoName);

        auto* form = new QFormLayout(this);
        form->addRow(u"The calculation &results keep:"_s, m_decimals);
        form->addRow(u"Random connection &minimum length:"_s, m_spacing);
        // States the built-in default, not the value now in use, so that the user can find the way
        // back to it.
        form->addRow(QString(), new QLabel(u"(%1: %2 %3)"_s.arg(glossan_string("ids_default"),
                                                                QString::number(MeasureDefaults().freehandSpacing),
                                                                glossan_string("ids_px"))));
        form->addRow(u"&Label font size:"_s, m_labelSize);
        form->addRow(u"Label &color:"_s, m_labelColor);
        // The boxes already have their ticks when they are connected, so filling the page does not
        // report it as modified.
        for (QCheckBox* box : {m_hideMoving, m_showUnit, m_unitSpacing, m_autoName}) {
            form->addRow(box);
            connect(box, &QCheckBox::toggled, this, &CPreferencePage::Modified);
        }
        glossan_dialog(this, "IDD_GENERAL");

        // Connected after the fields are filled, for the same reason as the boxes above.
        connect(m_decimals, &QComboBox::currentIndexChanged, this, &CPreferencePage::Modified);
        // Typing and stepping come as separate signals, and either has to mark the page as
        // modified.
        for (const CNumEdit* edit : {m_spacing, m_labelSize}) {
            connect(edit, &CNumEdit::TextEdited, this, &CPreferencePage::Modified);
            connect(edit, &CNumEdit::Stepped, this, &CPreferencePage::Modified);
        }
        connect(m_labelColor, &CColorButton::Changed, this, &CPreferencePage::Modified);
    }

    void Apply() override
    {
        // Starts from the settings as they are now, not as they were when the page opened. Fields
        // that this page does not show, such as showsAllAngles or the cursor, so keep what others
        // have set in the meantime.
        MeasureDefaults defaults = m_measuring.Settings().defaults;
        defaults.freehandSpacing = m_spacing->GetInt();
        defaults.labelSize = m_labelSize->GetInt();
        // No colour of its own means automatic, which is stored as the plain default value.
        defaults.labelColor = m_labelColor->Color().value_or(QColor(MeasureDefaults().labelColor)).rgb();
        defaults.hideMoving = m_hideMoving->isChecked();
        defaults.autoName = m_autoName->isChecked();
        // This saves the defaults to the profile and tells listeners at once, before the units
        // below are set.
        m_measuring.SetDefaults(defaults);

        // The units go to the calibration because Measuring has merely a copy, which it refreshes
        // on Calibration::Changed.
        UnitTable units = m_calibration.Units();
        units.decimals = m_decimals->currentIndex();
        units.showUnit = m_showUnit->isChecked();
        units.unitSpacing = m_unitSpacing->isChecked();
        m_calibration.SetUnits(units);
    }

private:
    Measuring& m_measuring;
    Calibration& m_calibration;
    QComboBox* m_decimals;
    CNumEdit *m_spacing, *m_labelSize;
    CColorButton* m_labelColor;
    QCheckBox *m_hideMoving, *m_showUnit, *m_unitSpacing, *m_autoName;
};

// Shares both owners with the general page but touches just one field of each.
class CAunitPage : public CPreferencePage {
public:
    CAunitPage(Measuring& measuring, Calibration& calibration)
        : m_measuring(measuring), m_calibration(calibration), m_unit(new QComboBox),
          m_showsAll(new QCheckBox(u"Show &all the angle units in the measurement sidebar."_s))
    {
        // The position in this list is cast to AngleUnit and back, so the order must match the
        // enumeration.
        for (const auto& [name, symbol] : {std::pair{"ids_angle0", "ids_anglesym0"},
                                           {"ids_angle1", "ids_anglesym1"},
                                           {"ids_angle2", "ids_anglesym2"}}) {
            const QString unit = glossan_string(name), sign = glossan_string(symbol);
            // Avoids saying the same thing twice: a name "Degree" with the sign "°" would give
            // "Degree (°)", while a unit whose translated name equals its sign appears once.
            m_unit->addItem(unit == sign ? unit : u"%1 (%2)"_s.arg(unit, sign));
        }
        m_unit->setCurrentIndex(int(calibration.Units().angleUnit));
        m_showsAll->setChecked(measuring.Settings().defaults.showsAllAngles);

        auto* form = new QFormLayout(this);
        form->addRow(u"Angle &unit:"_s, m_unit);
        form->addRow(m_showsAll);
        glossan_dialog(this, "IDD_AUNIT");
        connect(m_unit, &QComboBox::currentIndexChanged, this, &CPreferencePage::Modified);
        connect(m_showsAll, &QCheckBox::toggled, this, &CPreferencePage::Modified);
    }

    void Apply() override
    {
        // Reads both sets afresh, as the general page may have been applied just before. Writing
        // back older copies would undo its decimals or label settings.
        MeasureDefaults defaults = m_measuring.Settings().defaults;
        defaults.showsAllAngles = m_showsAll->isChecked();
        m_measuring.SetDefaults(defaults);
        UnitTable units = m_calibration.Units();
        units.angleUnit = AngleUnit(m_unit->currentIndex());
        m_calibration.SetUnits(units);
    }

private:
    Measuring& m_measuring;
    Calibration& m_calibration;
    QComboBox* m_unit;
    QCheckBox* m_showsAll;
};

} // namespace

void ShowMeasureOptions(Shell& shell, const CommandTable& table, const char* page)
{
    // Runs modally and returns when the sheet is closed; the sheet lives just for this call. The
    // page is the one to start with.
    CPreferencesSheet(shell, table, shell.Window(), kMeasureOptions, page).exec();
}

CPreferencePage* MakeGeneralPage(Measuring& measuring, Calibration& calibration)
{
    // The page is made without a parent, so the caller has to take ownership; the same goes for
    // the angle unit page.
    return new CGeneralPage(measuring, calibration);
}

CPreferencePage* MakeAngleUnitPage(Measuring& measuring, Calibration& calibration)
{
    return new CAunitPage(measuring, calibration);
}
