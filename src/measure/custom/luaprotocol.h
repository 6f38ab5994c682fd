#pragma once

#include <cstdint>

// What the program and its script runner (main.cpp in this folder) send each other through the runner's standard input
// and output. Both come from one build and run on one machine, so numbers are sent as they lie in memory.
//
// A request is a LuaRequest, the script, and for each run the operations that push the arguments of its main function,
// with their size as uint32_t before them. Without any, the script is only checked, and main isn't called. The replies
// come in the order of the runs, each as soon as it is there.
struct LuaRequest {
    uint32_t codeSize;
    uint32_t runCount;
};

// One byte, then the operand. A text is its size as uint32_t and its bytes.
enum class LuaOp : char {
    Nil,
    Number, // double
    String, // text
    Table,
    SetField, // text: pops a value into the table below it
    SetIndex, // int32_t: likewise
};

struct LuaReply {
    enum Kind : int32_t {
        Crashed,
        TimedOut,
        LoadFailed, // text: the syntax error, or the error of the script's top level
        Nothing,
        Boolean,
        Number,
        Text, // also the error that ended main
    };
    Kind kind = Crashed;
    uint32_t textSize = 0;
    double number = 0;
    char text[511] = {};
};
