#pragma once

#include "base/bytes.h"
#include "measure/objects/mobj.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testprogram.h"

// An image of 200 x 100 pixels to draw on, with the looks and units of a new user.
struct Desk {
    Desk() : settings((glossan_init(SourcePath("lang"), QStringLiteral("en")), MeasureSettings())) {}
    MeasureSettings settings;
    ObjectScene scene{settings, QRect(0, 0, 200, 100)};

    void Calibrate(double pixelsPerMicrometre)
    {
        settings.units.currentUnit = 4;
        scene.scale = pixelsPerMicrometre * 1e6;
    }

    // As a user draws it: a click for every point, and a right click where there can be any number. inner: of a second
    // ring.
    template <class Kind = Mobj>
    std::unique_ptr<Kind> Draw(MeasureMode mode, const std::vector<QPoint>& clicks, Qt::KeyboardModifiers keys = {},
                               const std::vector<QPoint>& inner = {})
    {
        auto object = MakeMobj(scene, mode);
        const bool takesAny = object->Kind().points == 0;
        object->Begin(clicks[0]);
        for (size_t i = 1; i < clicks.size(); ++i)
            EXPECT_EQ(object->AddPoint(clicks[i], keys), takesAny || i + 1 < clicks.size()) << "click " << i + 1;
        if (takesAny && object->RemoveLastPoint() == Mobj::DrawingEnd::GoesOn) {
            for (QPoint click : inner)
                object->AddPoint(click, keys);
            EXPECT_EQ(object->RemoveLastPoint(), Mobj::DrawingEnd::Finished);
        }
        object->finished = true;
        return std::unique_ptr<Kind>(static_cast<Kind*>(object.release()));
    }
};

inline QByteArray RecordOf(const Mobj& object)
{
    ByteWriter record;
    object.SaveRecord(record);
    return record.Bytes();
}

inline std::unique_ptr<Mobj> FromRecord(const QByteArray& bytes, const ObjectScene& scene, int version = 22)
{
    ByteReader record(bytes);
    return CreateMobjFromRecord(record, version, scene);
}

// Makes records of all versions as old programs did: what all kinds share, then what is added.
struct OldRecord {
    int version;
    ByteWriter bytes;

    OldRecord(int version, int kind, QPoint first, QPoint second) : version(version)
    {
        for (int value :
             {0, kind, first.x(), first.y(), second.x(), second.y(), 0, 0, 3, 0, 0x332211, 1, 0, 0x665544, 0})
            bytes.Write(int32_t(value));
        if (version >= 4) {
            bytes.Write(uint8_t(9)); // area
            Add({5, -6});
            bytes.AppendText16(QStringLiteral("Cell"), 64);
        }
        if (version >= 11) bytes.Write(uint8_t(1));
        if (version >= 15) bytes.Write(uint64_t(1) << 3);
        if (version >= 20) {
            for (int byte : {1, 3, 0x6B, 0x65, 0x79}) // one key of three letters
                bytes.Write(uint8_t(byte));
        }
    }
    void Add(std::initializer_list<int> numbers)
    {
        for (int number : numbers)
            bytes.Write(int32_t(number));
    }
    QByteArray Finish()
    {
        bytes.Patch(0, uint32_t(bytes.Size()));
        return bytes.Bytes();
    }
};

inline constexpr Qt::KeyboardModifiers kNone, kShift = Qt::ShiftModifier, kCtrl = Qt::ControlModifier;
