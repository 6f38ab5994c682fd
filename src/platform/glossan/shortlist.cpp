/*
 * Shortens lists for messages: ten entries pass unchanged, twelve become ten and a text that
 * counts 2.
 */
#include "platform/glossan/shortlist.h"

#include "platform/glossan/glossan.h"

QStringList ShortList(const QStringList& list)
{
    constexpr qsizetype kShown = 10;
    if (list.size() <= kShown) return list;
    return list.first(kShown) << glossan_string("ids_andmore", {QString::number(list.size() - kShown)});
}
