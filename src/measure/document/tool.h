#pragma once

#include "measure/document/measuredoc.h"

#include <QCursor>

// What the tools need of the window around them.
class MeasureHost {
public:
    virtual ~MeasureHost() = default;
    virtual void Repaint() = 0;
    virtual void Beep() = 0;                    // a click that can't be taken
    virtual bool Ask(const char* question) = 0; // "ids_" key; true for Yes
    // Called before the selected objects are deleted. False: they stay.
    virtual bool MayDelete(bool asks) { return !asks || Ask("ids_removeitem"); }
    virtual QCursor DrawingCursor() = 0;
    virtual void Edit(Mobj& object) = 0; // opens the dialog of an object after a double click: for a text, or a length
};

struct ToolMouse {
    QPointF image;
    Qt::KeyboardModifiers keys;

    QPoint Pixel() const { return image.toPoint(); } // places lie between the pixels
};

// Draws or edits objects with the mouse and the keys. There is one for every way to do it; which one works depends on
// the mode that the user has chosen for all images. The document holds the object that it works on.
class CTool {
public:
    CTool(CMeasureDoc& doc, MeasureHost& host) : m_doc(doc), m_host(host) {}
    virtual ~CTool();

    virtual void OnLButtonDown(const ToolMouse& mouse) = 0;
    virtual void OnMouseMove(const ToolMouse& mouse, bool pressed) = 0;
    virtual void OnLButtonUp(const ToolMouse&) {}
    virtual bool OnDoubleClick(const ToolMouse&) { return false; } // false: it is another click
    virtual bool OnRButtonDown(const ToolMouse&) { return false; } // there was nothing to end or to cancel
    virtual bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count);
    // The mouse is taken away: a drag ends where it is, an object that isn't finished goes.
    virtual void AbortToolAction();
    virtual void DrawRubberBand(ShapePainter&) const {}
    virtual std::optional<QCursor> Cursor(const ToolMouse& mouse) const = 0;

    void DeleteSelected(bool prompt);
    // The user has ended this tool: the selection tool replaces it.
    virtual bool HasEnded() const { return false; }
    bool IsDrawing() const; // an object that isn't finished

protected:
    CMeasureDoc& m_doc;
    MeasureHost& m_host;
};

// customObject: what is drawn is a member of one that begins as a copy of this.
std::unique_ptr<CTool> MakeTool(MeasureMode mode, CMeasureDoc& doc, MeasureHost& host,
                                const MeasureGroup* customObject = nullptr);

// The mode of all images. A right click goes back and forth between selecting and the last way of drawing.
class ToolMode : public QObject {
    Q_OBJECT
public:
    MeasureMode GetMeasureMode() const { return m_mode; }
    const QByteArray& CustomType() const { return m_customType; } // the GUID of the type in the mode CustomObject
    void SetMeasureMode(MeasureMode mode) { SetMeasureMode(mode, m_customType); }
    void SetMeasureMode(MeasureMode mode, const QByteArray& customType);
    void Toggle();
    void ForgetCustomType(); // call it when the type was deleted or its tool has ended

signals:
    void Changed();

private:
    MeasureMode m_mode = MeasureMode::Select;
    MeasureMode m_last = MeasureMode::None;
    QByteArray m_customType;
};
