#pragma once

#include "measure/objects/mobj.h"

struct lua_State;

// An object as scripts see it: a table with its name, its type and its values. What these fields are called and how
// they look is what the users' scripts are written against.
class LuaObject {
public:
    // Nothing for what scripts can't use: arrows, some kinds of polygons, and what isn't complete.
    static std::optional<LuaObject> From(const Mobj& object);

    void PushLua(lua_State* state) const;

    // For its fields.
    struct Source {
        const Mobj& object;
        QByteArray name;
        MeasuredValues values;
        size_t outer; // the number of points in the first ring
    };

private:
    struct Type;
    static const Type* FindType(MeasureMode mode);
    LuaObject(const Type& type, Source source) : m_type(&type), m_source(std::move(source)) {}

    const Type* m_type;
    Source m_source;
};
