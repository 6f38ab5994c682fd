#pragma once

#include <QByteArray>
#include <QString>
#include <span>
#include <vector>

// Parsed replies of a nosepiece.
struct NoseReplies {
    std::vector<int> positions; // from 0, in the order in which they were reported; there may be no such objective
    bool wantsQuery = false;
};

// The serial protocol of one kind of nosepiece. An empty command isn't sent.
struct NoseProtocol {
    using Codes = std::span<const int>; // codes that some devices use for positions, one for each objective

    int baudRate = 115'200;
    bool clearsBreak = true;
    bool isPolled = false;     // it doesn't report by itself when it is turned
    bool hasDelimiters = true; // without them, only a pause shows where a reply begins
    QByteArray greeting, query, farewell;
    QByteArray (*move)(int position, Codes codes) = nullptr; // null: it is turned by hand
    // Removes complete replies, and the noise between them, from the received bytes.
    void (*parse)(QByteArray& received, Codes codes, NoseReplies& replies) = nullptr;
};

// By the key in the table of vendors. For an unknown one, nothing is said or understood.
NoseProtocol NoseProtocolOf(const QString& key, bool electric);
