/*
 * Supplies find, match, gmatch and gsub to Lua scripts, with a backtracking matcher that counts
 * its steps and calls ScriptLimits::Check as it works. The functions try Matcher::Start at one
 * place of the subject after another; it returns the end of the match or null, and the captures
 * stay in the matcher until they are pushed or the next Start clears them. Subject and pattern are
 * views of strings that Lua owns, so these must stay on the stack or in upvalues while a matcher
 * uses them.
 */
#include "measure/custom/luapatterns.h"

#include "measure/custom/scriptlimits.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <lua.hpp>
#include <string_view>

// Errors of Lua leave functions without clearing up: nothing here owns memory.

namespace {

using Text = std::string_view;
constexpr const char* kNone = nullptr; // no match

// Raises a Lua error unless the argument is a string or a number; a number is turned into a string
// in its place on the stack. The size comes from Lua, so zero bytes are part of the text.
Text BuildLabelText(lua_State* state, int argument)
{
    size_t size = 0;
    const char* text = luaL_checklstring(state, argument, &size);
    return {text, size};
}

// Of a letter behind "%". An upper-case letter means everything else.
bool IsOfClass(char each, char letter)
{
    // The functions of cctype are undefined for negative values, which a plain char may have.
    const int character = static_cast<unsigned char>(each);
    const auto is = [&](int (*function)(int)) { return function(character) != 0; };
    bool result = false;
    switch (std::tolower(static_cast<unsigned char>(letter))) {
    case 'a':
        result = is(std::isalpha);
        break;
    case 'c':
        result = is(std::iscntrl);
        break;
    case 'd':
        result = is(std::isdigit);
        break;
    case 'g':
        result = is(std::isgraph);
        break;
    case 'l':
        result = is(std::islower);
        break;
    case 'p':
        result = is(std::ispunct);
        break;
    case 's':
        result = is(std::isspace);
        break;
    case 'u':
        result = is(std::isupper);
        break;
    case 'w':
        result = is(std::isalnum);
        break;
    case 'x':
        result = is(std::isxdigit);
        break;
    case 'z':
        result = character == 0;
        break;
    default:
        // Other characters stand for themselves, so "%." is a dot.
        return each == letter;
    }
    // For %D and the character 7, both sides are true and the result is false.
    return result != (std::isupper(static_cast<unsigned char>(letter)) != 0);
}

// Matches one pattern at a given place of one subject. Match walks through the pattern and calls
// itself by way of the helpers wherever a later failure may have to be taken back.
class Matcher {
public:
    Matcher(lua_State* state, Text subject, Text pattern)
        : m_state(state), m_begin(subject.data()), m_end(m_begin + subject.size()),
          m_patternEnd(pattern.data() + pattern.size())
    {
    }

    // Where the match ends that begins here.
    const char* Start(const char* at, const char* pattern)
    {
        // The steps are not reset, so that many short attempts also add up to a look at the
        // limits.
        m_captures = m_depth = 0;
        return Match(at, pattern);
    }

    // The captures of the last match, or all of it when there are none and it is wanted.
    int PushLua(const char* from, const char* to, bool needsOne) const
    {
        // Without captures the whole match counts as one, if needsOne asks for it.
        const int count = m_captures == 0 && needsOne ? 1 : m_captures;
        luaL_checkstack(m_state, count, "too many captures");
        for (int i = 0; i < count; ++i)
            PushCapture(i, from, to);
        return count;
    }
    void PushCapture(int index, const char* from, const char* to) const
    {
        if (index >= m_captures) {
            // Index 0 without captures means the whole match; any other index must belong to a
            // capture. luaL_error does not return, so nothing below it runs.
            if (index != 0) luaL_error(m_state, "invalid capture index");
            lua_pushlstring(m_state, from, size_t(to - from));
            return;
        }
        const auto [start, size] = m_capture[index];
        // Still open at the end of the match, as with the pattern "(a".
        if (size == kOpen) luaL_error(m_state, "unfinished capture");
        if (size == kPlace)
            lua_pushinteger(m_state, start - m_begin + 1);
        else
            lua_pushlstring(m_state, start, size_t(size));
    }

private:
    // Stand in for a size. Being negative, they can't be mistaken for a real one, which is 0 or
    // more.
    static constexpr ptrdiff_t kOpen = -1, kPlace = -2;
    // The first is the size of m_capture, the second limits how deep Match may nest, so that a
    // pattern can't exhaust the C stack.
    static constexpr int kMostCaptures = 32, kDeepest = 200;

    const char* Match(const char* at, const char* pattern);
    const char* MatchItem(const char* at, const char* item, const char* next);
    const char* MatchRest(const char* at, const char* rest, int captures);

    bool IsOne(const char* at, const char* item, const char* next);
    bool IsInSet(char each, const char* item, const char* end) const;
    const char* EndOfItem(const char* item) const;
    const char* Balanced(const char* at, const char* marks);
    const char* Frontier(const char* at, const char* set);
    const char* Repeated(const char* at, char digit);
    void Count(ptrdiff_t steps = 1)
    {
        constexpr ptrdiff_t kStepsPerLook = 10000;
        // Looking at the limits once in 10000 steps keeps the cost of a step low. Loops that run
        // over the subject must count, or a script could stay in them unnoticed.
        if ((m_steps += steps) < kStepsPerLook) return;
        m_steps = 0;
        ScriptLimits::Check(m_state);
    }

    lua_State* m_state;
    const char *m_begin, *m_end, *m_patternEnd;
    struct {
        const char* start;
        ptrdiff_t size;
    } m_capture[kMostCaptures];
    int m_captures = 0, m_depth = 0;
    ptrdiff_t m_steps = 0;
};

// Returns the place behind one item: a character, a "%" with its letter, or a whole set in
// brackets.
const char* Matcher::EndOfItem(const char* item) const
{
    const char first = *item++;
    if (first == '%') {
        if (item == m_patternEnd) luaL_error(m_state, "malformed pattern (ends with '%%')");
        return item + 1;
    }
    if (first != '[') return item;
    if (item != m_patternEnd && *item == '^') ++item;
    do { // a bracket that comes first is one of the set
        // A "%" takes the next character with it, so that in "[%]]" the first closing bracket
        // belongs to the set.
        if (item != m_patternEnd && *item++ == '%') ++item;
        // Behind a "%" at the very end, item has gone one past the end, hence >=. This must come
        // before the loop condition, which reads *item.
        if (item >= m_patternEnd) luaL_error(m_state, "malformed pattern (missing ']')");
    } while (*item != ']');
    return item + 1;
}

// end: the closing bracket.
bool Matcher::IsInSet(char each, const char* item, const char* end) const
{
    const bool isNegated = *++item == '^';
    item += isNegated;
    const auto code = [](char character) { return static_cast<unsigned char>(character); };
    for (; item < end; ++item) {
        if (*item == '%') {
            if (IsOfClass(each, *++item)) return !isNegated;
        } else if (item[1] == '-' && item + 2 < end) {
            // Compared as unsigned, so that ranges above 127 keep their order. A "-" directly
            // before the closing bracket makes no range: in "[a-]" both characters stand for
            // themselves.
            if (code(item[0]) <= code(each) && code(each) <= code(item[2])) return !isNegated;
            item += 2;
        } else if (*item == each) {
            return !isNegated;
        }
    }
    return isNegated;
}

bool Matcher::IsOne(const char* at, const char* item, const char* next)
{
    Count();
    // Callers may pass the end of the subject; nothing matches there.
    if (at >= m_end) return false;
    switch (*item) {
    case '.':
        return true;
    case '%':
        return IsOfClass(*at, item[1]);
    case '[':
        return IsInSet(*at, item, next - 1);
    default:
        return *at == *item;
    }
}

const char* Matcher::Match(const char* at, const char* pattern)
{
    // The ways out of the loop are breaks, so that the depth is taken back below. A return from
    // inside would leave it too high.
    if (++m_depth > kDeepest) luaL_error(m_state, "pattern too complex");
    while (at && pattern != m_patternEnd) {
        const char next = pattern + 1 < m_patternEnd ? pattern[1] : '\0';
        if (*pattern == '(') {
            if (m_captures == kMostCaptures) luaL_error(m_state, "too many captures");
            m_capture[m_captures++] = {at, next == ')' ? kPlace : kOpen};
            // If the rest fails, the number of captures falls back to what it was before this one.
            at = MatchRest(at, pattern + (next == ')' ? 2 : 1), m_captures - 1);
            break;
        }
        if (*pattern == ')') {
            // Closes the innermost capture that is still open: in "((a)b)" the first closing
            // bracket belongs to the second capture.
            int open = m_captures - 1;
            while (open >= 0 && m_capture[open].size != kOpen)
                --open;
            if (open < 0) luaL_error(m_state, "invalid pattern capture");
            m_capture[open].size = at - m_capture[open].start;
            at = Match(at, pattern + 1);
            // Open again, because a caller further up may try another length and come back to this
            // bracket.
            if (!at) m_capture[open].size = kOpen;
            break;
        }
        // Special only as the last character; elsewhere it matches itself.
        if (*pattern == '$' && pattern + 1 == m_patternEnd) {
            if (at != m_end) at = kNone;
            break;
        }
        if (*pattern == '%' && next == 'b') {
            at = Balanced(at, pattern + 2);
            // "%b" and its two marks; Balanced has made sure that both are there.
            pattern += 4;
        } else if (*pattern == '%' && next == 'f') {
            at = Frontier(at, pattern + 2);
            pattern += 2;
            // A frontier takes no characters: at stays, and just the pattern moves on behind the
            // set.
            if (at) pattern = EndOfItem(pattern);
        } else if (*pattern == '%' && std::isdigit(static_cast<unsigned char>(next))) {
            at = Repeated(at, next);
            pattern += 2;
        } else {
            const char* end = EndOfItem(pattern);
            // strchr also finds the terminating zero, so a zero byte in the pattern has to be
            // ruled out separately.
            const bool repeats = end != m_patternEnd && std::strchr("?*+-", *end) && *end;
            if (repeats) {
                // This matches the rest of the pattern as well, so there is nothing left for the
                // loop.
                at = MatchItem(at, pattern, end);
                break;
            }
            at = IsOne(at, pattern, end) ? at + 1 : kNone;
            pattern = end;
        }
    }
    --m_depth;
    return at;
}

// What follows a new capture. Without a match the capture is none.
const char* Matcher::MatchRest(const char* at, const char* rest, int captures)
{
    const char* end = Match(at, rest);
    if (!end) m_captures = captures;
    return end;
}

// An item that may come several times, and the pattern behind it.
const char* Matcher::MatchItem(const char* at, const char* item, const char* next)
{
    const char* rest = next + 1;
    if (*next == '-') {
        while (true) {
            // The shortest first: the rest is tried before the item takes another character.
            if (const char* end = Match(at, rest)) return end;
            if (!IsOne(at, item, next)) return kNone;
            ++at;
        }
    }
    // "?" allows 0 or 1, "*" 0 or more, "+" 1 or more.
    const ptrdiff_t most = *next == '?' ? 1 : m_end - at, fewest = *next == '+';
    ptrdiff_t count = 0;
    while (count < most && IsOne(at + count, item, next))
        ++count;
    // The longest first, then one fewer at a time: "a*ab" on "aab" takes two, the rest fails at
    // "b", and with one the rest "ab" fits.
    for (; count >= fewest; --count)
        if (const char* end = Match(at + count, rest)) return end;
    return kNone;
}

const char* Matcher::Balanced(const char* at, const char* marks)
{
    if (m_patternEnd - marks < 2) luaL_error(m_state, "unbalanced pattern");
    if (at == m_end || *at != marks[0]) return kNone;
    int open = 1;
    while (++at < m_end) {
        Count();
        // The closing mark is tested first, so that two equal marks work too: the second one
        // closes. "%b()" on "(a(b)c)d" counts 1, 2, 1, 0 and ends before the d.
        if (*at == marks[1]) {
            if (--open == 0) return at + 1;
        } else if (*at == marks[0]) {
            ++open;
        }
    }
    return kNone;
}

// Between a character that isn't in the set and one that is.
const char* Matcher::Frontier(const char* at, const char* set)
{
    if (set == m_patternEnd || *set != '[') luaL_error(m_state, "missing '[' after '%%f' in pattern");
    const char* end = EndOfItem(set) - 1;
    // Both edges of the subject count as a zero byte. So "%f[%w]" matches at the start of "abc",
    // and at[-1] isn't read there.
    const char before = at == m_begin ? '\0' : at[-1], here = at == m_end ? '\0' : *at;
    return !IsInSet(before, set, end) && IsInSet(here, set, end) ? at : kNone;
}

const char* Matcher::Repeated(const char* at, char digit)
{
    const int index = digit - '1';
    // "%0" gives -1 and is refused, as is a capture that is not yet closed.
    if (index < 0 || index >= m_captures || m_capture[index].size == kOpen)
        luaL_error(m_state, "invalid capture index");
    const auto [start, size] = m_capture[index];
    if (size == kPlace) return kNone;
    // The comparison may touch as many characters as the capture has, so they are counted as
    // steps.
    Count(size);
    return m_end - at >= size && std::memcmp(start, at, size_t(size)) == 0 ? at + size : kNone;
}

// ---- The functions

int FindPlain(lua_State* state, Text subject, Text wanted, size_t from)
{
    const void* found = memmem(subject.data() + from, subject.size() - from, wanted.data(), wanted.size());
    if (!found) return lua_pushnil(state), 1;
    const ptrdiff_t place = static_cast<const char*>(found) - subject.data();
    // Lua counts from 1 and includes the last character: "lo" in "hello" is at 3 and gives 4 and
    // 5.
    lua_pushinteger(state, place + 1);
    lua_pushinteger(state, place + ptrdiff_t(wanted.size()));
    return 2;
}

int Search(lua_State* state, bool isFind)
{
    const Text subject = BuildLabelText(state, 1), pattern = BuildLabelText(state, 2);
    const auto size = ptrdiff_t(subject.size());
    ptrdiff_t from = luaL_optinteger(state, 3, 1);
    // Turns the start into an offset. With 5 characters, 1 becomes 0 and -2 becomes 3; what lies
    // outside is moved to the nearer edge.
    from = std::clamp<ptrdiff_t>(from < 0 ? size + from : from - 1, 0, size);
    // Without special characters a plain search gives the same result as the matcher.
    const bool isPlain = lua_toboolean(state, 4) || pattern.find_first_of("^$*+?.([%-") == Text::npos;
    if (isFind && isPlain) return FindPlain(state, subject, pattern, size_t(from));

    Matcher matcher(state, subject, pattern);
    const bool isAnchored = pattern.starts_with('^');
    const char *at = subject.data() + from, *end = subject.data() + size;
    do {
        const char* to = matcher.Start(at, pattern.data() + isAnchored);
        // Goes to the loop condition, which moves at on. That lets the end itself be tried too,
        // where an empty match is possible.
        if (!to) continue;
        if (!isFind) return matcher.PushLua(at, to, true);
        lua_pushinteger(state, at - subject.data() + 1);
        lua_pushinteger(state, to - subject.data());
        // Find returns the two places and then the captures, but not the whole match in place of
        // missing ones.
        return 2 + matcher.PushLua(at, to, false);
    } while (at++ < end && !isAnchored);
    lua_pushnil(state);
    return 1;
}

int Find(lua_State* state)
{
    return Search(state, true);
}

int MatchOnce(lua_State* state)
{
    return Search(state, false);
}

// The iterator of gmatch. It keeps the text, the pattern and the place where it goes on.
int NextMatch(lua_State* state)
{
    const Text subject = BuildLabelText(state, lua_upvalueindex(1)), pattern = BuildLabelText(state, lua_upvalueindex(2));
    Matcher matcher(state, subject, pattern);
    const char* end = subject.data() + subject.size();
    // The whole pattern is passed, so a "^" at its start is an ordinary character here. With "a*"
    // on "ba" the calls give an empty match at 0, "a" at 1 and an empty match at 2; the stored
    // place is then 3, beyond the end.
    for (const char* at = subject.data() + lua_tointeger(state, lua_upvalueindex(3)); at <= end; ++at) {
        const char* to = matcher.Start(at, pattern.data());
        if (!to) continue;
        lua_pushinteger(state, to - subject.data() + (to == at)); // an empty match must not come again
        lua_replace(state, lua_upvalueindex(3));
        return matcher.PushLua(at, to, true);
    }
    // No value at all ends the for loop of the script.
    return 0;
}

int MatchAll(lua_State* state)
{
    // Wrong arguments raise their error here and not at the first step of the loop.
    BuildLabelText(state, 1);
    BuildLabelText(state, 2);
    // Drops further arguments, so that the two texts and the 0 become the three upvalues in the
    // order that NextMatch expects.
    lua_settop(state, 2);
    lua_pushinteger(state, 0);
    lua_pushcclosure(state, NextMatch, 3);
    return 1;
}

void AddReplacementText(lua_State* state, luaL_Buffer& result, const Matcher& matcher, const char* from, const char* to)
{
    const Text text = BuildLabelText(state, 3);
    for (size_t i = 0; i < text.size(); ++i) {
        // Moves past a "%" to the character behind it. A "%" that ends the text adds nothing.
        if (text[i] != '%' || ++i == text.size()) {
            if (i < text.size()) luaL_addchar(&result, text[i]);
        } else if (!std::isdigit(static_cast<unsigned char>(text[i]))) {
            luaL_addchar(&result, text[i]);
        } else if (text[i] == '0') {
            luaL_addlstring(&result, from, size_t(to - from));
        } else {
            // "%1" has index 0, which is the whole match if the pattern has no captures.
            matcher.PushCapture(text[i] - '1', from, to);
            luaL_addvalue(&result);
        }
    }
}

// What takes the place of a match, by the third argument: a text, a table or a function.
void AddReplacement(lua_State* state, luaL_Buffer& result, const Matcher& matcher, const char* from, const char* to)
{
    switch (lua_type(state, 3)) {
    case LUA_TFUNCTION:
        lua_pushvalue(state, 3);
        lua_call(state, matcher.PushLua(from, to, true), 1);
        break;
    case LUA_TTABLE:
        // The first capture, or else the whole match, is the key.
        matcher.PushCapture(0, from, to);
        lua_gettable(state, 3);
        break;
    default:
        return AddReplacementText(state, result, matcher, from, to);
    }
    // For nil or false, from the function or the table, the matched text is put back unchanged.
    if (!lua_toboolean(state, -1)) { // it stays
        lua_pop(state, 1);
        lua_pushlstring(state, from, size_t(to - from));
    } else if (!lua_isstring(state, -1)) {
        luaL_error(state, "invalid replacement value (a %s)", luaL_typename(state, -1));
    }
    // Takes the one value on top. The buffer may keep parts of its own on the stack, so nothing
    // else may be left above them.
    luaL_addvalue(&result);
}

int Replace(lua_State* state)
{
    const Text subject = BuildLabelText(state, 1), pattern = BuildLabelText(state, 2);
    const int type = lua_type(state, 3);
    if (type != LUA_TFUNCTION && type != LUA_TTABLE) BuildLabelText(state, 3);
    // By default as many as can occur: one at each character and one at the end.
    const ptrdiff_t most = luaL_optinteger(state, 4, ptrdiff_t(subject.size()) + 1);
    const bool isAnchored = pattern.starts_with('^');
    Matcher matcher(state, subject, pattern);
    luaL_Buffer result;
    luaL_buffinit(state, &result);
    const char *at = subject.data(), *end = at + subject.size();
    ptrdiff_t count = 0;
    while (count < most) {
        const char* to = matcher.Start(at, pattern.data() + isAnchored);
        if (to) {
            ++count;
            AddReplacement(state, result, matcher, at, to);
        }
        // After an empty match one character is copied, or the loop would stay where it is.
        // Replacing "" by "-" in "ab" gives "-a-b-" and a count of 3.
        if (to && to > at)
            at = to;
        else if (at < end)
            luaL_addchar(&result, *at++);
        else
            break;
        if (isAnchored) break;
    }
    // What lies behind the last place tried, after reaching the limit or an anchored attempt.
    luaL_addlstring(&result, at, size_t(end - at));
    luaL_pushresult(&result);
    lua_pushinteger(state, count);
    return 2;
}

} // namespace

void OpenPatterns(lua_State* state)
{
    constexpr luaL_Reg kFunctions[] = {
        {"find", Find}, {"match", MatchOnce}, {"gmatch", MatchAll}, {"gsub", Replace}, {nullptr, nullptr}};
    // Adds to the string table if there is one, replacing functions of the same names. Opening
    // Lua's own string library later would put its versions back. The table stays on the stack and
    // is popped below.
    luaL_register(state, "string", kFunctions);
    lua_pop(state, 1);
}
