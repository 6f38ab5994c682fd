#pragma once

#include <QByteArray>
#include <QString>
#include <span>
#include <vector>

// What a nosepiece has said.
struct NoseReplies {
    std::vector<int> positions; // from 0, in the order in which they were reported; there may be no such objective
    bool wantsQuery = false;
};

// The language of one kind of nosepiece on its serial line. An empty command isn't sent.
struct NoseProtocol {
    using Codes = std::span<const int>; // by which some know their positions, one for each objective

    int baudRate = 115'200;
    bool clearsBreak = true;
    bool isPolled = false;     // it doesn't tell by itself when it is turned
    bool hasDelimiters = true; // without them, only a pause shows where a reply begins
    QByteArray greeting, query, farewell;
    QByteArray (*move)(int position, Codes codes) = nullptr; // null: it is turned by hand
    // Takes the whole replies out of what has come, and the noise between them.
    void (*parse)(QByteArray& received, Codes codes, NoseReplies& replies) = nullptr;
};

// By the key in the table of vendors. For an unknown one, nothing is said or understood.
NoseProtocol NoseProtocolOf(const QString& key, bool electric);
