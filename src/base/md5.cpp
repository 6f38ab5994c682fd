#include "base/md5.h"

void md5_init(Md5Context& context)
{
    context.hash.reset();
}

void md5_update(Md5Context& context, const void* bytes, size_t length)
{
    context.hash.addData(QByteArrayView(static_cast<const char*>(bytes), qsizetype(length)));
}

Md5Digest md5_final(Md5Context& context)
{
    Md5Digest digest;
    std::ranges::copy(context.hash.result(), digest.begin());
    context.hash.reset();
    return digest;
}

QByteArray Md5Of(QByteArrayView bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Md5);
}
