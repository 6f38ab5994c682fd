/*
 * Lays out plain texts for one font at a time; a call with another font discards them all.
 */
#include "measure/objects/textlayoutcache.h"

const QStaticText& TextLayoutCache::Get(const QString& text, const QFont& font)
{
    if (font != m_font) m_texts.clear();
    m_font = font;
    if (const QStaticText* known = m_texts.object(text)) return *known;
    // In a QStaticText a line separator breaks the line. The key below stays the unchanged text.
    auto* laidOut = new QStaticText(QString(text).replace(u'\n', QChar::LineSeparator));
    laidOut->setTextFormat(Qt::PlainText);
    laidOut->prepare({}, font);
    m_texts.insert(text, laidOut);
    return *laidOut;
}
