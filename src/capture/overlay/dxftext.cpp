/*
 * Turns the texts of a drawing into outlines. The bytes are decoded and their escapes replaced;
 * for a multi-line text formatting is removed as well, and the lines are wrapped, aligned and
 * placed. Sizes are in heights of the capitals until MTextShape scales the result to the drawing.
 */
#include "capture/overlay/dxfrecord.h"

#include <QFontMetricsF>
#include <QRegularExpression>
#include <QTransform>
#include <QtMath>

using namespace Qt::StringLiterals;

namespace {

constexpr double kCapitals = 73; // their height in the font below
constexpr qsizetype kMaxLetters = 10'000;

QFont LetterFont()
{
    QFont font;
    // kCapitals holds for this pixel size; change them together. Widths and outlines use the same
    // font, so wrapping and alignment fit what is drawn.
    font.setPixelSize(100);
    return font;
}

double WidthOfLetters(const QString& text)
{
    return QFontMetricsF(LetterFont()).horizontalAdvance(text) / kCapitals;
}

// Broken between words. width: in heights of the capitals; 0: any.
QStringList WrappedLines(const QString& text, double width)
{
    QStringList lines;
    for (const QString& paragraph : text.split(u'\n')) {
        const QStringList words = paragraph.split(u' ');
        // The first word is taken whatever its width, so a word that is too long gets a line to
        // itself. An empty paragraph has one empty word, and remains as an empty line.
        lines << words.first();
        for (const QString& word : words.mid(1)) {
            if (width > 0 && WidthOfLetters(lines.last() + u' ' + word) > width)
                lines << word;
            else
                lines.last() += u' ' + word;
        }
    }
    return lines;
}

// Works in one pass: what a replacement puts in isn't searched again.
QString Replaced(const QString& text, const QRegularExpression& pattern, auto replacement)
{
    QString result;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : pattern.globalMatch(text)) {
        result += text.mid(done, match.capturedStart() - done) + replacement(match);
        done = match.capturedEnd();
    }
    return result + text.mid(done);
}

} // namespace

QPainterPath DxfLetters(const QString& text)
{
    QPainterPath letters;
    // Keeps letters solid where their outlines overlap.
    letters.setFillRule(Qt::WindingFill);
    letters.addText(0, 0, LetterFont(), text);
    // The negative scale turns the letters over, as Qt draws text with y downwards.
    return QTransform::fromScale(1 / kCapitals, -1 / kCapitals).map(letters);
}

QString DxfCharacters(const QByteArray& text)
{
    static const QRegularExpression escape(uR"(\\U\+([0-9a-f]{4})|%%([cdpou]))"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    const QString decoded = text.isValidUtf8() ? QString::fromUtf8(text) : QString::fromLatin1(text); // of old files
    // %%c20 becomes Ø20, and \U+00B0 becomes a degree sign.
    return Replaced(decoded, escape, [](const QRegularExpressionMatch& match) -> QString {
        if (match.hasCaptured(1)) return QChar(match.captured(1).toUShort(nullptr, 16));
        const qsizetype sign = u"cdp"_s.indexOf(match.captured(2).toLower()); // the others switch a line on and off
        return sign < 0 ? QString() : u"Ø°±"_s.mid(sign, 1);
    });
}

QString MTextCharacters(const QByteArray& text)
{
    // A character as it stands; a stacked fraction; formatting with a value, and without.
    static const QRegularExpression code(uR"(\\([\\{}P~])|\\S([^;]*);|\\[ACcFfHpQTW][^;]*;|\\[LlOoKk]|[{}])"_s);
    // The escapes for signs are decoded first, as this pattern doesn't cover them. \S1^2; becomes
    // 1/2, and \H2.5; vanishes because its second capture is empty.
    return Replaced(DxfCharacters(text), code, [](const QRegularExpressionMatch& match) {
        if (match.hasCaptured(1)) return match.captured(1).replace(u'P', u'\n').replace(u'~', QChar::Nbsp);
        return match.captured(2).replace(u'^', u'/').replace(u'#', u'/');
    });
}

DxfShape MTextShape(const DxfRecord& text)
{
    QByteArray content;
    for (const auto& [code, value] : text.groups)
        if (code == 3 || code == 1) content += value; // a long one comes in pieces
    const double height = text.Number(40);
    if (height <= 0) return {};
    // The width of the box is divided by the text height, since WrappedLines measures in heights
    // of the capitals.
    const QStringList lines = WrappedLines(MTextCharacters(content.left(kMaxLetters)), text.Number(41) / height);

    // The point that it hangs on: left, centre or right, of top, middle or bottom.
    const int attachment = int(std::clamp(text.Number(71, 1), 1.0, 9.0)) - 1;
    // Attachment 8 becomes 7 above: 7 % 3 is 1, so across is 0.5, and 7 / 3 is 2, so down is 1,
    // the middle of the bottom.
    const double across = attachment % 3 * 0.5, down = attachment / 3 * 0.5;
    const double spacing = 5.0 / 3 * text.Number(44, 1);
    // The first baseline. At the top it is -1, so the capitals hang below the point; at the
    // bottom, two lines at normal spacing start at 5/3 and end at 0.
    double baseline = down * (1 + spacing * double(lines.size() - 1)) - 1;
    QPainterPath letters;
    letters.setFillRule(Qt::WindingFill);
    for (const QString& line : lines) {
        letters.addPath(DxfLetters(line).translated(-across * WidthOfLetters(line), baseline));
        baseline -= spacing;
    }
    // A direction vector, when there is one, takes precedence over the angle.
    const QPointF at = text.Point(10), direction = text.Point(11);
    const double angle =
        direction.isNull() ? text.Number(50) : qRadiansToDegrees(std::atan2(direction.y(), direction.x()));
    // The calls apply to the letters in reverse: scaled, then turned, then moved to the point.
    return {QTransform::fromTranslate(at.x(), at.y()).rotate(angle).scale(height, height).map(letters), true};
}
