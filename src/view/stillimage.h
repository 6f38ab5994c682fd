#pragma once

#include "base/filestamp.h"
#include "base/imageinfo.h"
#include "image/display.h"
#include "view/history.h"
#include "view/imagesource.h"

// An image as a document: pixels, what is known about them, where they came from, the undo record and whether there is
// something to save.
class StillImage : public ImageSource {
    Q_OBJECT
public:
    explicit StillImage(QObject* parent = nullptr);

    QSize Size() const override;
    double Scale() const override { return m_scale; }
    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override;
    void ReleaseMemory() override { m_display.ReleaseMemory(); }
    PackedDib Copy(CaptureInfo* info = nullptr) const override;

    const PackedDib& Image() const { return m_image; }
    const ImageInfo& Info() const { return m_info; }
    ImageHistory& History() { return m_history; }
    const ImageHistory& History() const { return m_history; }

    // Takes a new picture and begins its history with "ids_open".
    void Load(PackedDib image, ImageInfo info);

    // Runs a routine on the image. When it returns true, the change is one step of the history; otherwise the image
    // is as before. A Failure leaves it as before too. moved: where a crop or a turn brings the points of the image.
    bool Edit(const QString& label, const std::function<bool(PackedDib&)>& routine, const QTransform& moved = {});

    // Shows other pixels without a step: for previews, and for sources that go on by themselves.
    void Show(PackedDib image);
    void ShowFrame(PackedDib image, const QString& originalTime); // another one of the same sequence

    // The scale follows a resize, and its undoing. While the pixels aren't square, no scale holds and it is 0.
    void SetCalibrationScale(double pixelsPerMetre);
    double ScaleAfter(const QTransform& moved, QSize size) const; // size: of the image afterwards

    QString Path() const { return m_path; } // empty: never saved
    QString Title() const;                  // the file's name, or the given one, or an untitled number
    void SetPath(const QString& path) { SetPath(path, FileStamp::Of(path)); }
    void SetPath(const QString& path, const FileStamp& file);
    const FileStamp& File() const { return m_file; } // as the image was read from it, or written to it
    void SetTitle(const QString& title);

    // Where Save puts an image that came from elsewhere than a file, such as a database. It throws a Failure, or
    // Cancelled. Once the image has a path, that counts.
    using SaveBack = std::function<void(const PackedDib& image, const ImageInfo& info)>;
    void SetSaveBack(SaveBack saveBack) { m_saveBack = std::move(saveBack); }
    SaveBack GetSaveBack() const { return m_path.isEmpty() ? m_saveBack : nullptr; }

    // Modified: what would be saved now differs from what was saved last. Undoing to that step clears it again.
    bool IsModified() const { return CurrentVersion() != m_saved; }
    void MarkSaved() { MarkSaved(CurrentVersion()); }

    // For saves that take time: the version is taken with the pixels and handed back when they are on disk, since the
    // image may have changed meanwhile.
    struct Version {
        int step = 0;
        int info = 0;
        bool operator==(const Version&) const = default;
    };
    Version CurrentVersion() const { return {m_history.CurrentNumber(), m_infoChanges}; }
    void MarkSaved(const Version& saved);

    void MarkInfoModified(); // the measurements or the calibration changed
    void ClearReadLosses();  // its file is now one that was written from it
    void MarkUnsaved();      // a captured or computed picture that exists nowhere yet

    // Whether saving over the file would lose what the image doesn't have: what its reader left out, or samples of more
    // than 8 bits, when the image was converted to 8.
    bool FileHoldsMore() const { return m_info.losses.Any() || IsFileDeeper(); }
    bool IsFileDeeper() const;

private:
    void FollowMove(const QTransform& moved);

    PackedDib m_image;
    ImageInfo m_info;
    DisplayImage m_display;
    ImageHistory m_history;
    double m_scale = 0;
    double m_calibratedScale = 0; // as it was set
    QTransform m_sinceCalibration;
    QTransform m_toSensor; // from pixels to micrometres there
    QString m_path;
    FileStamp m_file;
    bool m_isFileDeep = false; // more than 8 bits a sample
    QString m_title;
    SaveBack m_saveBack;
    int m_infoChanges = 0;
    Version m_saved;
};
