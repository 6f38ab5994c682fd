#pragma once

#include "base/packeddib.h"

#include <QDialog>
#include <optional>

class CPathEdit;
class CNumEdit;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class Shell;

// Before several images are saved at once: the folder and how their names are made. OK puts the answers into the
// naming settings, which other automatic saves use too.
class CBatchSaveDlg : public QDialog {
    Q_OBJECT
public:
    explicit CBatchSaveDlg(Shell& shell, bool raw = false); // raw: for raw frames
    void accept() override;

    // A picture like those to come: the sample name shows the type that they will really get.
    void SetSamplePicture(const PackedDib& picture);

    // After OK.
    const QString& Folder() const { return m_folder; }
    std::optional<unsigned> FirstNumber() const { return m_firstNumber; } // only when the user gives one

private:
    void AddRows();
    void ShowValues();
    void ShowSample();
    void Store();
    QString Extension() const;
    QString& ExtensionSetting() const; // that is asked for
    bool IsNumbered() const;

    Shell& m_shell;
    const bool m_astronomy;
    const bool m_raw;
    PackedDib m_samplePicture;
    QString m_folder;
    std::optional<unsigned> m_firstNumber;

    CPathEdit* m_folderEdit;
    QComboBox* m_subfolder;
    QLineEdit* m_prefix;
    QComboBox* m_nameFormat;
    QComboBox* m_type;
    QCheckBox* m_startsWith;
    CNumEdit* m_start;
    QLabel* m_sample;
};
