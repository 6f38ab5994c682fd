#pragma once

#include "base/services.h"
#include "measure/units/magnification.h"
#include "measure/units/objectives.h"
#include "measure/units/units.h"
#include "measure/units/userdatafile.h"

#include <QObject>

// The user's units, calibrations and objectives, and which of them are in force. Made once by the program and given to
// whoever shows or makes lengths; belongs to the window's thread. The astronomy edition has none: everything is in
// pixels there.
//
// An image keeps the scale that it was taken with. New pictures, and the live one, take theirs from here.
class Calibration : public QObject {
    Q_OBJECT
public:
    explicit Calibration(Services& services);

    void Load(); // at start-up
    void Save(); // after each change, and once more at exit

    const UnitTable& Units() const { return m_units; }
    void SetUnits(UnitTable units);
    void SetCurrentUnit(int index);

    // Pixels per metre at the camera's full resolution; 0 when there is no calibration.
    double GetCurrentCalibrationScale() const;
    QString GetCurrentCalibrationName() const;

    // What the user can choose: the objectives of the nosepiece, then the calibrations by name.
    QStringList Choices() const;
    int CurrentChoice() const; // -1: no calibration
    void Choose(int choice);   // takes the unit of that calibration, too

    // Both are saved before they take effect; they throw a Failure when that isn't possible.
    const MagnificationTable& Table() const { return m_table; }
    void SetTable(MagnificationTable table);
    const NosepieceConfig& Nosepiece() const { return m_nosepiece; }
    void SetNosepiece(NosepieceConfig config);

    // Adds a calibration and puts it in force. Throws a Failure when the name is taken or there is no more room.
    void Add(const MagnificationEntry& entry);

signals:
    void Changed(); // anything of it

private:
    void Write(MagnificationTable& table); // with what another copy of the program has added
    int ObjectiveCount() const;
    bool HasObjective() const;                 // one is in force
    const MagnificationEntry* InForce() const; // the objective's or the table's; null: none
    void SyncUnitComboWithCalibration();
    void OnCalibrationChanged();
    void OnChanged();

    Services& m_services;
    UnitTable m_units;
    MagnificationTable m_table;
    NosepieceConfig m_nosepiece;
    int m_currentObjective = -1; // -1: none
    UserDataFile m_unitFile, m_magnFile, m_nosepieceFile;
};
