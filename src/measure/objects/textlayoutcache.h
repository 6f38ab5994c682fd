#pragma once

#include <QCache>
#include <QFont>
#include <QStaticText>

// Laying out a text takes longer than all else that drawing a label needs, and most labels are the same from one frame
// to the next: what was laid out is kept.
class TextLayoutCache {
public:
    const QStaticText& Get(const QString& text, const QFont& font); // good until the next call

private:
    static constexpr int kMaxTexts = 20000;
    QFont m_font;
    QCache<QString, QStaticText> m_texts{kMaxTexts};
};
