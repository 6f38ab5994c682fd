#pragma once

#include "base/imageinfo.h"
#include "base/packeddib.h"
#include "base/profile.h"
#include "view/save/outputrows.h"

#include <optional>

class CNumEdit;
class QCheckBox;

// The fields that say where a series of images goes and how their names are made. Commit puts the answers into the
// naming settings, which all automatic saves use.
class CSequenceOption : public OutputRows {
    Q_OBJECT
public:
    // Where the first number is kept: each kind of series has its own.
    struct Numbering {
        BoolSetting startsWith;
        IntSetting start;
    };
    static constexpr Numbering kAutoNumbering{{"Auto", "SeqEnable"},
                                              {"Auto", "SeqStart", 1, 0}}; // batch save, time-lapse

    CSequenceOption(Shell& shell, bool raw, const Numbering& numbering); // raw: for raw frames
    CSequenceOption(Shell& shell, bool raw, const QString& section); // which keeps the folder; without a first number
    void Commit();                                                   // throws a Failure, with the focus on the field

    // A picture like those to come: the sample name shows the type that they will really get.
    void AddSamplePicture(const PackedDib& picture, const ImageInfo& info = {});

    // After Commit.
    const QString& Folder() const { return m_folder; }
    std::optional<unsigned> FirstNumber() const { return m_firstNumber; } // only when the user gives one

private:
    CSequenceOption(Shell& shell, bool raw, const QString& section, const std::optional<Numbering>& numbering);
    void AddFirstNumber();
    void InitControls();
    QString SampleFile() const override;
    void Store();
    QString Extension() const;

    const bool m_raw;
    const QString m_section;
    const std::optional<Numbering> m_numbering;
    QList<std::pair<PackedDib, ImageInfo>> m_samplePictures;
    QString m_folder;
    std::optional<unsigned> m_firstNumber;

    QCheckBox* m_startsWith;
    CNumEdit* m_start;
};
