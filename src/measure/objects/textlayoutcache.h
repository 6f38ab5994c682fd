#pragma once

#include <QCache>
#include <QFont>
#include <QStaticText>

// Caches the layout of texts: it takes longer than all else that drawing a label needs, and most labels don't change
// from one frame to the next.
class TextLayoutCache {
public:
    const QStaticText& Get(const QString& text, const QFont& font); // valid until the next call

private:
    static constexpr int kMaxTexts = 20000;
    QFont m_font;
    QCache<QString, QStaticText> m_texts{kMaxTexts};
};
