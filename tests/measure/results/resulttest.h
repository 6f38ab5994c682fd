/*
 * Sets up a document with its settings, definitions and script values, turns clicks into finished
 * objects and rows into text. A test picks its columns with Show, changes more with Define, draws,
 * and then compares TextOf(Rows()).
 */
#pragma once

#include "measure/document/measuredoc.h"
#include "measure/results/resultrows.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testprogram.h"
#include "testservices.h"

// An image of 200 x 100 pixels with one layer, and the columns and rows that a new user has.
struct Bench : TestServices {
    Bench()
    {
        settings.custom = &own;
        doc.SetImageRect(QRect(0, 0, 200, 100));
    }

    // The comma runs glossan_init before UnitTable() is built. The order of the members counts
    // too: own needs definitions, and doc needs settings.
    MeasureSettings settings{(glossan_init(SourcePath("lang"), QStringLiteral("en")), UnitTable()), {}};
    CustomDefinitions definitions{services};
    CustomValues own{definitions, jobs};
    CMeasureDoc doc{settings};

    Mobj& Draw(MeasureMode mode, const std::vector<QPoint>& clicks, const MeasureGroup* customObject = nullptr)
    {
        auto object = MakeMobj(doc.Scene(), mode);
        object->Begin(clicks[0]);
        for (size_t i = 1; i < clicks.size(); ++i)
            object->AddPoint(clicks[i], {});
        // Kinds without a fixed number of points are given their last click twice; the repeated
        // one goes here.
        if (object->Kind().points == 0) object->RemoveLastPoint();
        Mobj& added = doc.AddObjectToCurrentLayer(std::move(object), false, customObject);
        doc.FinishObject(added);
        return added;
    }

    void Define(const std::function<void(DefinitionSet&)>& change)
    {
        // Changes a copy and stores it whole, so that several calls add up.
        DefinitionSet set = definitions.Get();
        change(set);
        definitions.Set(set);
    }
    void Show(const std::vector<int>& columns) // and no others behind the number and the name
    {
        Define([&](DefinitionSet& set) {
            // The columns asked for therefore start at index 2.
            set.layout = {{{ListColumn::Index}}, {{ListColumn::Name}}};
            for (int column : columns)
                set.layout.push_back({{column}});
        });
    }

    ResultRowSet Rows() { return {doc, doc.EnsureCurrentLayer(), definitions.Get(), own}; }
};

// "1|L1|5.00" for each row.
inline std::string TextOf(const ResultRowSet& rows)
{
    QStringList lines;
    for (int row = 0; row < rows.Count(); ++row) {
        QStringList cells;
        for (int column = 0; column < int(rows.Columns().size()); ++column)
            cells << rows.Text(row, column);
        lines << cells.join(u'|');
    }
    return lines.join(u'\n').toStdString();
}
