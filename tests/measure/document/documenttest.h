/*
 * Plays the window and the user for tests of the measuring document. It builds a document for a
 * small image, counts what the document and the tools report, and turns calls such as Click and
 * Drag into the mouse events that a tool gets. Use, or a tool set by hand, has to come first, as
 * the mouse methods go straight to the tool.
 */
#pragma once

#include "measure/document/tool.h"
#include "measure/objects/labels.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testprogram.h"

// An image of 200 x 100 pixels with its measurements, and a user with a mouse.
struct TestSheet : MeasureHost {
    // The comma runs glossan_init before the settings are made.
    TestSheet() : settings((glossan_init(SourcePath("lang"), QStringLiteral("en")), MeasureSettings()))
    {
        doc.SetImageRect({0, 0, 200, 100});
        doc.SetView(1, LabelFont(settings, 96 / 72.0));
        // Connected last, so that changes reported during this setup aren't counted.
        QObject::connect(&doc, &CMeasureDoc::Modified, [this] { ++modified; });
    }

    void Repaint() override {}
    void Beep() override { ++beeps; }
    bool Ask(const char*) override { return ++questions, answer; }
    QCursor DrawingCursor() override { return Qt::CrossCursor; }
    void Edit(Mobj& object) override { edit(object); }

    void Use(MeasureMode mode) { tool = MakeTool(mode, doc, *this); }
    void Move(QPointF to, Qt::KeyboardModifiers keys = {}) { tool->OnMouseMove({to, keys}, false); }
    void Click(QPointF at, Qt::KeyboardModifiers keys = {}) { Drag({at}, keys); }
    void Drag(const std::vector<QPointF>& path, Qt::KeyboardModifiers keys = {}) // to its end, with the left button
    {
        // The path needs at least one point. With just one, as from Click, no move comes between
        // press and release.
        tool->OnLButtonDown({path.front(), keys});
        for (size_t i = 1; i < path.size(); ++i)
            tool->OnMouseMove({path[i], keys}, true);
        tool->OnLButtonUp({path.back(), keys});
    }
    bool RightClick(QPointF at, Qt::KeyboardModifiers keys = {}) { return tool->OnRButtonDown({at, keys}); }

    // Works without a tool. The layer owns the line, and the reference lasts until the line is
    // deleted.
    Mobj& Line(QPoint from, QPoint to)
    {
        auto line = MakeMobj(doc.Scene(), MeasureMode::Line);
        line->Begin(from);
        line->AddPoint(to, {});
        return doc.AddObjectToCurrentLayer(std::move(line));
    }
    Mobj& Object(size_t index) const { return *doc.CurrentLayer()->GetObjects().at(index); }

    // The names of the current layer's objects, from the bottom to the top.
    std::string Order() const
    {
        QString names;
        for (const auto& object : doc.CurrentLayer()->GetObjects())
            names += object->name;
        return names.toStdString();
    }

    // The order matters: doc is built from settings, and tool is destroyed before doc.
    MeasureSettings settings;
    CMeasureDoc doc{settings};
    std::unique_ptr<CTool> tool;
    int modified = 0, beeps = 0, questions = 0;
    bool answer = true;
    std::function<void(Mobj&)> edit = [](Mobj&) {};
};
