#pragma once

#include "base/imageinfo.h"
#include "base/packeddib.h"
#include "view/save/saveoptions.h"

#include <QDialog>
#include <functional>
#include <optional>

class CRawHeaderEdit;
class CScopeView;
class CNumEdit;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QVBoxLayout;
class Shell;

// Where a picture goes, and how.
struct SavePlace {
    QString path;
    SaveOptions options;
    bool isNew = false;                     // its name is automatic: it never replaces a file
    std::function<QString()> findPath = {}; // gives the path on the worker, for a disk that may not answer
};

// Asks for the file, then for the options of its format. Starts with the name and folder of the path, which may be a
// bare name; the last type and folder are remembered. Nothing when the user cancels.
std::optional<SavePlace> ShowSaveImageDialog(Shell& shell, const CScopeView& view, const PackedDib& image,
                                             const ImageInfo& info, const QString& path);

// For a path that is settled: asks only when its format would lose something of the picture.
std::optional<SavePlace> ConfirmSavePlace(Shell& shell, const CScopeView& view, const PackedDib& image,
                                          const ImageInfo& info, const QString& path);

// The options of a format, and a warning when the format would lose something of the picture, with the better
// choice beside it.
class CSaveDlg : public QDialog {
    Q_OBJECT
public:
    enum Result { Cancel = Rejected, Save = Accepted, SaveInBetterFormat };

    CSaveDlg(QWidget* parent, const FormatInfo& format, const FormatChoices& choices, const SaveOptions& options,
             const QStringList& losses);
    SaveOptions Options() const;
    bool KeepsOptions()
        const; // for the pictures to come. The layout of FITS and RAW files only on request: captures use it too

private:
    void AddWarning(QVBoxLayout& rows, const QString& warning);
    void AddChoices(QFormLayout& form);
    void AddDefaults(QFormLayout& form);
    void AddQuality(QFormLayout& form);
    void AddCompression(QFormLayout& form, const QStringList& names, int chosen);
    const FormatChoices m_choices;
    SaveOptions m_options;
    CNumEdit* m_quality = nullptr;
    QCheckBox* m_lossless = nullptr;
    QComboBox* m_compression = nullptr;
    QComboBox* m_zeroPadding = nullptr;
    QComboBox* m_byteOrder = nullptr;
    CRawHeaderEdit* m_rawHeader = nullptr;
    QCheckBox* m_asDefaults = nullptr;
};

// Before several images close: which of them to save. Nothing for Cancel; an empty list saves none.
std::optional<QList<CScopeView*>> ChooseWhatToSave(QWidget* parent, const QList<CScopeView*>& unsaved);
