#pragma once

#include "view/commands.h"

// What the commands of the Image menu share. Its submenus are "image.mode", "image.adjust", "image.rotate",
// "image.filter" and "image.analyze".

bool CanEditImage(const Target& target);
bool CanEditColor(const Target& target); // the image can be edited, and shows colour

// The images that a command takes, and the key of the text that names them.
struct AcceptedImages {
    bool (*test)(const PackedDib&);
    const char* text;
};
bool AcceptsImage(const Target& target, const AcceptedImages& accepted); // if not, shows a message with the text

// Brings an image of any format to 1, 8 or 24 bits, as one step of the history.
void ConvertDepth(const Target& target, int bits);

// Steps of the history are named like their commands: the text of the key without its & and its dots, then the values.
QString StepName(const char* text, const QString& values = {});

// A row of the Image menu that works on the still in front.
struct ImageCommand {
    int number;
    const char* text;
    const char* menu;
    int order;
    std::function<void(const Target&)> run;
    const char* icon = nullptr;
    const char* key = nullptr;
    std::function<bool(const Target&)> enabled = CanEditImage;
    std::function<QString(const Target&)> hint = {}; // why it is disabled
};
void AddImageCommands(CommandTable& table, std::initializer_list<ImageCommand> rows);
