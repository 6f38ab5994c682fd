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
//
// Each change is written at once, but on another thread: a disk that stalls doesn't hold the window. What can't be
// written stays in force, is reported, and is tried again with the next change and at exit.
class Calibration : public QObject {
    Q_OBJECT
public:
    explicit Calibration(Services& services);

    void Load(); // at start-up
    void Save(); // at exit: returns when all is on the disk, or what isn't was reported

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

    const MagnificationTable& Table() const { return m_table; }
    void SetTable(MagnificationTable table);
    const NosepieceConfig& Nosepiece() const { return m_nosepiece; }
    void SetNosepiece(NosepieceConfig config);

    // Adds a calibration and puts it in force. Throws a Failure when the name is taken or there is no more room.
    void Add(const MagnificationEntry& entry);

signals:
    void Changed(); // anything of it

private:
    void SaveSoon();
    void SaveSettings();
    std::vector<std::function<void()>> FileWrites();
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
    int m_currentObjective = -1;                          // -1: none
    UserDataFile m_unitFile, m_magnFile, m_nosepieceFile; // m_writer's, once they are read
    JobRunner m_writer{1};                                // one after the other
};
