/*
 * Keeps the units, the calibration table and the nosepiece, and works out which scale is in force:
 * an objective, if one is chosen and the nosepiece is active, otherwise the current entry of the
 * table. Load fills all three from their files and the profile. Later changes run through
 * OnChanged, which stores them and emits Changed; those that touch the scale pass
 * OnCalibrationChanged first, which adjusts the unit. Values are changed in the caller's thread,
 * and the writer's thread only gets copies.
 */
#include "measure/units/calibration.h"

#include "measure/units/unitfile.h"

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kDecimals{"layerdll", "Decimal", 2, 0, 6};
constexpr BoolSetting kShowUnit{"layerdll", "DrawSize_Unit", true};
constexpr BoolSetting kUnitSpacing{"layerdll", "DrawSize_Space", false};
constexpr IntSetting kCurrentObjective{"Settings", "CurNose", -1};

// An untouched configuration is stored as no bytes at all.
QByteArray NosepieceBytes(const NosepieceConfig& nosepiece)
{
    return nosepiece == NosepieceConfig() ? QByteArray() : WriteNosepieceFile(nosepiece);
}

} // namespace

Calibration::Calibration(Services& services)
    : m_services(services), m_unitFile(services.paths, u".unit"_s), m_magnFile(services.paths, u".magn"_s),
      m_nosepieceFile(services.paths, u".jnose"_s)
{
}

void Calibration::Load()
{
    if (m_services.Astronomy()) return;
    m_unitFile.Read(m_units, LoadUnitFile, SaveUnitFile);
    m_magnFile.Read(m_table, LoadCalibrationTable, SaveCalibrationTable);
    m_nosepieceFile.Read(m_nosepiece, ParseNosepieceFile, NosepieceBytes);

    const Profile& profile = m_services.profile;
    // These come after the unit file has been read, so the profile has the last word on them.
    m_units.decimals = profile.Get(kDecimals);
    m_units.showUnit = profile.Get(kShowUnit);
    m_units.unitSpacing = profile.Get(kUnitSpacing);
    // Anything below -1 counts as none. With 4 objectives, a stored 3 stays and a 7 becomes 0.
    const int objective = std::max(profile.Get(kCurrentObjective), -1);
    m_currentObjective = objective < int(m_nosepiece.objectives.size()) ? objective : 0;
    emit Changed();
}

void Calibration::Save()
{
    if (m_services.Astronomy()) return;
    // The file objects belong to the writer while it runs. Once it has stopped, they can be used
    // here, and writing everything again covers jobs that it didn't get to.
    m_writer.Stop(); // it ends with what it is writing
    SaveSettings();
    // Each write is guarded by itself, so one that fails doesn't keep the others from their turn.
    for (const auto& write : FileWrites())
        Guarded(write);
}

void Calibration::SaveSettings()
{
    Profile& profile = m_services.profile;
    profile.Set(kDecimals, m_units.decimals);
    profile.Set(kShowUnit, m_units.showUnit);
    profile.Set(kUnitSpacing, m_units.unitSpacing);
    profile.Set(kCurrentObjective, m_currentObjective);
}

// Each brings one file up to date. They have copies of the values, since a thread of its own runs them.
std::vector<std::function<void()>> Calibration::FileWrites()
{
    return {[this, units = m_units] {
                m_unitFile.WriteWithNews(units, LoadUnitFile, SaveUnitFile, &LengthUnit::name, UnitTable::kMaxUnits,
                                         &UnitTable::units);
            },
            [this, table = m_table] {
                m_magnFile.WriteWithNews(table, LoadCalibrationTable, SaveCalibrationTable, &MagnificationEntry::name,
                                         MagnificationTable::kMaxEntries, &MagnificationTable::entries);
            },
            [this, nosepiece = m_nosepiece] { m_nosepieceFile.Write(NosepieceBytes(nosepiece)); }};
}

void Calibration::SetUnits(UnitTable units)
{
    m_units = std::move(units);
    OnChanged();
}

void Calibration::SetCurrentUnit(int index)
{
    // An index out of range is ignored, and choosing the same unit again neither writes nor
    // signals.
    if (index < 0 || size_t(index) >= m_units.units.size() || index == m_units.currentUnit) return;
    m_units.currentUnit = index;
    OnChanged();
}

int Calibration::ObjectiveCount() const
{
    // An inactive nosepiece counts as having no objectives. m_currentObjective keeps its value
    // meanwhile, so the same objective is in force again once the nosepiece is active.
    return m_nosepiece.IsActive() ? int(m_nosepiece.objectives.size()) : 0;
}

bool Calibration::HasObjective() const
{
    return m_currentObjective >= 0 && m_currentObjective < ObjectiveCount();
}

// The pointer leads into m_nosepiece or m_table and holds only until they change.
const MagnificationEntry* Calibration::InForce() const
{
    return HasObjective() ? &m_nosepiece.objectives[size_t(m_currentObjective)] : m_table.Current();
}

double Calibration::GetCurrentCalibrationScale() const
{
    // A negative resolution counts as no calibration.
    return InForce() ? std::max(InForce()->resolution, 0.0) : 0;
}

QString Calibration::GetCurrentCalibrationName() const
{
    return InForce() ? InForce()->name : QString();
}

QStringList Calibration::Choices() const
{
    QStringList names;
    for (int i = 0; i < ObjectiveCount(); ++i)
        names << m_nosepiece.objectives[size_t(i)].name;
    for (const MagnificationEntry& entry : m_table.entries)
        names << entry.name;
    return names;
}

int Calibration::CurrentChoice() const
{
    if (HasObjective()) return m_currentObjective;
    // The table's entries follow the objectives: with 4 objectives, entry 2 is choice 6.
    return m_table.Current() ? ObjectiveCount() + m_table.currentIndex : -1;
}

// The reverse of CurrentChoice: with 4 objectives, 6 becomes entry 2 of the table, and -1 becomes
// none. Choosing an objective leaves the table's index alone.
void Calibration::Choose(int choice)
{
    const int objectives = ObjectiveCount();
    const bool isObjective = choice >= 0 && choice < objectives;
    m_currentObjective = isObjective ? choice : -1;
    if (!isObjective) m_table.currentIndex = std::max(choice - objectives, -1);
    OnCalibrationChanged();
}

void Calibration::SetTable(MagnificationTable table)
{
    // A chosen objective stays in force; the table's current entry counts only without one.
    m_table = std::move(table);
    OnCalibrationChanged();
}

void Calibration::SetNosepiece(NosepieceConfig config)
{
    if (config == m_nosepiece) return;
    const bool hadObjective = HasObjective();
    m_nosepiece = std::move(config);
    // True when the nosepiece is still active but has become too short, as when objective 3 was in
    // force and only 2 are left. If it was switched off instead, the count is 0 and the table's
    // current entry takes over.
    const bool wasRemoved = hadObjective && ObjectiveCount() > 0 && !HasObjective();
    if (wasRemoved) m_currentObjective = m_table.currentIndex = -1; // no other scale takes its place
    OnCalibrationChanged();
}

void Calibration::Add(const MagnificationEntry& entry)
{
    // Both checks come before the first change, so a Failure leaves everything as it was.
    if (m_table.CalibrationNameExists(entry.name)) throw Failure("ids_calibratedlgmagnificationexists", {entry.name});
    if (m_table.IsFull()) throw Failure("ids_magnificationsfull", {QString::number(MagnificationTable::kMaxEntries)});
    m_table.currentIndex = int(m_table.entries.size());
    m_table.entries.push_back(entry);
    // Otherwise an objective would stay in force ahead of the new entry.
    m_currentObjective = -1;
    OnCalibrationChanged();
}

// The unit in which the user has calibrated becomes the current one. The last one of several wins.
void Calibration::SyncUnitComboWithCalibration()
{
    // Without a unit, or with one that the table doesn't have, the current unit stays. The search
    // leaves out unit 0.
    const QString unit = InForce() ? InForce()->unit : QString();
    for (size_t i = 1; i < m_units.units.size() && !unit.isEmpty(); ++i)
        if (m_units.units[i].abbreviation == unit) m_units.currentUnit = int(i);
}

void Calibration::OnCalibrationChanged()
{
    // Before OnChanged, so that the new unit is in what gets stored and in what the receivers of
    // Changed see.
    SyncUnitComboWithCalibration();
    OnChanged();
}

// Stored at once: after a crash or a logout, too, the next start has the unit and the scale that were chosen.
void Calibration::OnChanged()
{
    if (!m_services.Astronomy()) SaveSoon();
    emit Changed();
}

void Calibration::SaveSoon()
{
    // The profile is set here, in the caller's thread; only the files are left to the writer.
    SaveSettings();
    for (const auto& write : FileWrites())
        m_writer.Run(
            this, [write](Progress&) { return Guarded(write); }, [](auto) {});
}
