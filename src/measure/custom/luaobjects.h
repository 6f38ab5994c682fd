#pragma once

#include "measure/custom/luaprotocol.h"

#include <QByteArray>

class Mobj;

// Records the values that a script gets, in the manner of Lua's stack; the script runner replays them.
class LuaStack {
public:
    void PushNil() { Append(LuaOp::Nil); }
    void PushNumber(double number);
    void PushString(const QByteArray& text);
    void PushTable() { Append(LuaOp::Table); }
    void SetField(const QByteArray& name); // pops a value into the table below it
    void SetIndex(int index);              // the same for an array, counted from 1

    const QByteArray& Bytes() const { return m_bytes; }

private:
    template <class Value> void Append(Value value)
    {
        m_bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void AppendText(const QByteArray& text);

    QByteArray m_bytes;
};

// Pushes an object as scripts see it: a table with its name, its type and its values. The names and shapes of these
// fields are what the users' scripts are written against. False for what scripts can't use: arrows and incomplete
// objects.
bool PushLua(LuaStack& stack, const Mobj& object);
