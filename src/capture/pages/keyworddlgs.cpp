/*
 * Two dialogs check typed metadata before anyone else sees it: one edits a single value, the other
 * adds a FITS keyword to a store. Both read a value through ValueOf, which trims it and turns the
 * user's decimal sign into a point, and pass the result to CheckValue. CheckValue throws a Failure
 * for a wrong value, and accept closes the dialog only when Guarded reports success. The KindOf
 * overloads choose which check applies.
 */
#include "capture/pages/keyworddlgs.h"

#include "base/text.h"
#include "files/formats/latlong.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

void CheckCoordinate(const QString& text, bool latitude)
{
    const auto degrees = ReadDegrees(text, latitude);
    if (!degrees) throw Failure("ids_inputv");
    const int limit = MaxDegrees(latitude);
    // Written as a negated "within" so that NaN, for which the comparison is false, is refused
    // too. The limit itself is still allowed.
    if (!(std::abs(*degrees) <= limit))
        throw Failure("ids_outofrange", {QString::number(-limit), QString::number(limit)});
}

// Throws a Failure for what isn't of the kind.
void CheckValue(const QString& text, ValueKind kind)
{
    // Empty passes for every kind, so a value can be cleared or left out.
    if (text.isEmpty()) return;
    if (kind == ValueKind::Latitude || kind == ValueKind::Longitude) CheckCoordinate(text, kind == ValueKind::Latitude);
    bool valid = true;
    if (kind == ValueKind::Real) valid = ParseReal(text).has_value();
    // Numbers beyond 64 bits also clear valid: 9223372036854775808 is refused.
    if (kind == ValueKind::Int) text.toLongLong(&valid);
    if (!valid) throw Failure("ids_inputv");
}

// As files have it: numbers with a point.
QString ValueOf(const QLineEdit& edit, ValueKind kind)
{
    const QString typed = edit.text().trimmed();
    // Where the decimal sign is a comma, "1,5" becomes "1.5". Text keeps its commas, which are
    // punctuation there.
    return kind == ValueKind::Text ? typed : QString(typed).replace(DecimalSeparator(), u"."_s);
}

} // namespace

ValueKind KindOf(const TMetadataField& field)
{
    switch (field.kind) {
    case MetadataKind::Real:
        return ValueKind::Real;
    case MetadataKind::Latitude:
        return ValueKind::Latitude;
    case MetadataKind::Longitude:
        return ValueKind::Longitude;
    default:
        return ValueKind::Text;
    }
}

ValueKind KindOf(const TFitsKeyword& keyword)
{
    if (keyword.type == TFitsKeyword::Real) return ValueKind::Real;
    return keyword.type == TFitsKeyword::Int ? ValueKind::Int : ValueKind::Text;
}

CEditDlg::CEditDlg(QWidget* parent, const QString& name, const QString& text, ValueKind kind)
    : QDialog(parent), m_kind(kind), m_edit(new QLineEdit(text))
{
    m_edit->setMinimumWidth(fontMetrics().averageCharWidth() * 45);
    if (kind == ValueKind::Latitude) m_edit->setPlaceholderText(u"48.137N"_s); // how coordinates are written
    if (kind == ValueKind::Longitude) m_edit->setPlaceholderText(u"11.575E"_s);
    auto* form = new QFormLayout(this);
    form->addRow(u"&Value:"_s, m_edit);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_EDIT");
    setWindowTitle(name);
}

QString CEditDlg::Text() const
{
    return ValueOf(*m_edit, m_kind);
}

void CEditDlg::accept()
{
    // Moves the focus before the check, so that after a failure the user can correct the value at
    // once.
    m_edit->setFocus();
    if (Guarded([this] { CheckValue(Text(), m_kind); })) QDialog::accept();
}

CFitsAddDlg::CFitsAddDlg(QWidget* parent, CMetadataStore& store)
    : QDialog(parent), m_store(store), m_keyword(new QLineEdit), m_type(new QComboBox), m_value(new QLineEdit)
{
    setWindowTitle(u"Add FITS Keyword"_s);
    m_keyword->setObjectName(u"keyword"_s);
    m_value->setObjectName(u"value"_s);
    m_type->addItem(glossan_string("ids_text"), int(TFitsKeyword::Str));
    m_type->addItem(glossan_string("ids_real"), int(TFitsKeyword::Real));
    m_type->addItem(glossan_string("ids_int"), int(TFitsKeyword::Int));
    auto* form = new QFormLayout(this);
    form->addRow(u"&FITS:"_s, m_keyword);
    form->addRow(QString(), new QLabel(u"(1~8 alphabets or digits, A~Z, a~z, 0~9)"_s));
    form->addRow(u"&Type:"_s, m_type);
    form->addRow(u"&Value:"_s, m_value);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_FITSADD");
}

void CFitsAddDlg::AddKeyword()
{
    static const QRegularExpression name(u"^[A-Za-z0-9]{1,8}$"_s);
    const TFitsKeyword keyword{m_keyword->text().trimmed(), {}, TFitsKeyword::Type(m_type->currentData().toInt())};
    m_keyword->setFocus();
    if (!name.match(keyword.keyword).hasMatch()) throw Failure("ids_inputv");
    // Everything happens on a copy. The keyword is added before its value is checked, and a
    // Failure in between must not leave half an entry in m_store.
    CMetadataStore extended = m_store;
    if (!extended.AddFitsKeyword(keyword)) throw Failure("ids_fitssame");
    m_value->setFocus();
    TFitsKeyword& added = extended.keywords.back(); // the standard may give it another type
    // The kind comes from the added keyword and not from the combo box. If the user chose text but
    // the store made it Real, "1,5" is still converted and checked as a number.
    added.value = ValueOf(*m_value, KindOf(added));
    CheckValue(added.value, KindOf(added));
    m_store = std::move(extended);
}

void CFitsAddDlg::accept()
{
    if (Guarded([this] { AddKeyword(); })) QDialog::accept();
}
