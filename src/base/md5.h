#pragma once

#include <QCryptographicHash>
#include <array>
#include <cstdint>

// MD5 detects damage in the program's own files. It is no protection against manipulation.
using Md5Digest = std::array<uint8_t, 16>;

struct Md5Context {
    QCryptographicHash hash{QCryptographicHash::Md5};
};

void md5_init(Md5Context& context);
void md5_update(Md5Context& context, const void* bytes, size_t length);
Md5Digest md5_final(Md5Context& context); // wipes the context

QByteArray Md5Of(QByteArrayView bytes); // the 16 bytes of the digest
