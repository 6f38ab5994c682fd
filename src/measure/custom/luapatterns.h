#pragma once

struct lua_State;

// Puts own versions of find, match, gmatch and gsub into Lua's string library. They do the same, but can be stopped:
// the library's own go on for years with some patterns, and nothing can interrupt them.
void OpenPatterns(lua_State* state);
