#include "measure/panes/propertygrid.h"

#include "base/failure.h"
#include "measure/objects/shapepainter.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QFontDialog>
#include <QHeaderView>
#include <QMetaProperty>
#include <QPainter>
#include <QSignalBlocker>
#include <QSpinBox>
#include <QStyledItemDelegate>
#include <QTimer>

using namespace Qt::StringLiterals;
using enum PropertyEditor;

namespace {

constexpr int kValue = 1; // the column
constexpr int kSampleWidth = 48;

bool IsSample(PropertyEditor editor)
{
    return editor == LineStyle || editor == Arrow || editor == Head;
}

bool IsChosen(PropertyEditor editor)
{
    return editor == Choice || IsSample(editor);
}

void DrawSample(QPainter& canvas, QSizeF size, PropertyEditor editor, int value, const QColor& color)
{
    ShapePainter painter(canvas, 1, {}, false);
    const QPointF from(1, size.height() / 2), to(size.width() - 3, size.height() / 2);
    painter.SetPen({editor == LineStyle ? value : 0, 1, color.rgb()});
    painter.ArrowLine(from, to, 0, editor == LineStyle ? 0 : editor == Head ? value + 1 : value);
}

// A line as it is drawn, in place of words.
QIcon SampleIcon(const QWidget& widget, PropertyEditor editor, int value)
{
    QIcon icon;
    const QSize size(kSampleWidth, widget.fontMetrics().height());
    const double ratio = widget.devicePixelRatioF();
    for (const auto& [mode, role] :
         {std::pair{QIcon::Normal, QPalette::Text}, {QIcon::Selected, QPalette::HighlightedText}}) {
        QPixmap pixmap(size * ratio);
        pixmap.setDevicePixelRatio(ratio);
        pixmap.fill(Qt::transparent);
        QPainter canvas(&pixmap);
        DrawSample(canvas, size, editor, value, widget.palette().color(role));
        icon.addPixmap(pixmap, mode);
    }
    return icon;
}

QString FontText(const QFont& font)
{
    return u"%1, %2"_s.arg(font.family()).arg(font.pointSize());
}

} // namespace

// ---- Lines

PropertyRow LineOf(const Property& property, const QVariant& value, const QVariant& standard)
{
    PropertyRow line{property.Name(), property.editor, value, property.min, property.max};
    for (const char* key : property.choices)
        line.choices << glossan_string(key);
    if (property.editor == Color) line.standard = standard.toUInt();
    return line;
}

PropertyRow LabelLine(std::vector<LabelChoice> choices)
{
    PropertyRow line{glossan_string("ids_labeltype")};
    QStringList shown;
    for (LabelChoice& choice : choices) {
        if (choice.shown.value_or(false)) shown << choice.name;
        line.lines.push_back(
            {.name = choice.name,
             .editor = Switch,
             .value = choice.shown ? QVariant(*choice.shown) : QVariant(),
             .change = [show = std::move(choice.show)](const QVariant& value) { show(value.toBool()); }});
    }
    line.value = shown.isEmpty() ? glossan_string("ids_none") : shown.join("; "_L1);
    return line;
}

// ---- The tree

class CPropertyGrid::Item : public QTreeWidgetItem {
public:
    void Set(PropertyRow line, bool isHeading, const QWidget& tree)
    {
        setText(0, line.name);
        const QVariant& value = line.value;
        switch (line.editor) {
        case Switch:
            setCheckState(kValue, !value.isValid() ? Qt::PartiallyChecked
                                  : value.toBool() ? Qt::Checked
                                                   : Qt::Unchecked);
            break;
        case Color:
            setText(kValue, value.isValid() ? QColor(value.toUInt()).name() : QString());
            setData(kValue, Qt::DecorationRole, value.isValid() ? QVariant(QColor(value.toUInt())) : QVariant());
            break;
        case LineStyle:
        case Arrow:
        case Head:
            if (value != m_line.value || icon(kValue).isNull())
                setIcon(kValue, value.isValid() ? SampleIcon(tree, line.editor, value.toInt()) : QIcon());
            break;
        case Choice:
            setText(kValue, value.isValid() ? line.choices.value(value.toInt()) : QString());
            break;
        case Font:
            setText(kValue, value.isValid() ? FontText(value.value<QFont>()) : QString());
            break;
        case Dialog:
            setForeground(value.isValid() ? kValue : 0, tree.palette().link());
            [[fallthrough]];
        default:
            setText(kValue, value.toString().simplified());
        }
        setFirstColumnSpanned((line.editor == None || line.editor == Dialog) && !value.isValid());
        if (isFirstColumnSpanned() && isHeading) {
            QFont bold = tree.font();
            bold.setBold(true);
            setFont(0, bold);
        }
        m_line = std::move(line);
    }
    const PropertyRow& Line() const { return m_line; }
    void Change(const QVariant& value) const
    {
        const auto change = m_line.change; // the line may go by it
        Guarded([&] { change(value); });
    }

private:
    PropertyRow m_line;
};

class CPropertyGrid::Delegate : public QStyledItemDelegate {
public:
    explicit Delegate(CPropertyGrid& tree) : QStyledItemDelegate(&tree), m_tree(tree) {}

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        const PropertyRow& line = LineAt(index);
        if (index.column() != kValue) return nullptr;
        if (line.editor == Number) {
            auto* box = new QSpinBox(parent);
            box->setKeyboardTracking(false);
            connect(box, &QSpinBox::valueChanged, this,
                    [this, box] { emit const_cast<Delegate*>(this)->commitData(box); });
            return box;
        }
        if (line.editor == OneLine) {
            auto* edit = new QLineEdit(parent);
            edit->setMaxLength(line.max);
            return edit;
        }
        return IsChosen(line.editor) ? MakeCombo(parent, line) : nullptr;
    }

    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex&) const override
    {
        editor->setGeometry(option.rect);
    }

    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        const PropertyRow& line = LineAt(index);
        const QSignalBlocker blocker(editor);
        if (auto* box = qobject_cast<QSpinBox*>(editor)) SetNumber(*box, line);
        if (auto* edit = qobject_cast<QLineEdit*>(editor)) edit->setText(line.value.toString());
        if (auto* combo = qobject_cast<QComboBox*>(editor))
            combo->setCurrentIndex(line.value.isValid() ? line.value.toInt() : -1);
        editor->setProperty(kKnown, ValueOf(*editor));
    }

    // Also called when an editor closes: what the user has left as it was isn't changed.
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override
    {
        const QVariant value = ValueOf(*editor);
        if (value == editor->property(kKnown)) return;
        editor->setProperty(kKnown, value);
        ItemAt(index).Change(value);
    }

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize hint = QStyledItemDelegate::sizeHint(option, index);
        return {hint.width(), option.fontMetrics.height() * 3 / 2}; // room for the editors
    }

private:
    static constexpr const char* kKnown = "known"; // the value that was last read or written

    static QVariant ValueOf(const QWidget& editor)
    {
        const auto* combo = qobject_cast<const QComboBox*>(&editor);
        return combo ? combo->currentIndex() : editor.property(editor.metaObject()->userProperty().name());
    }

    // A value that is beyond the range already may stay. Where there are several, the box is empty at first.
    static void SetNumber(QSpinBox& box, const PropertyRow& line)
    {
        const int value = line.value.isValid() ? line.value.toInt() : line.min - 1;
        box.setRange(std::min(line.min, value), std::max(line.max, value));
        box.setSpecialValueText(line.value.isValid() ? QString() : u" "_s);
        box.setValue(value);
    }

    const Item& ItemAt(const QModelIndex& index) const { return *static_cast<Item*>(m_tree.itemFromIndex(index)); }
    const PropertyRow& LineAt(const QModelIndex& index) const { return ItemAt(index).Line(); }

    QWidget* MakeCombo(QWidget* parent, const PropertyRow& line) const
    {
        auto* combo = new QComboBox(parent);
        if (IsSample(line.editor)) combo->setIconSize({kSampleWidth, parent->fontMetrics().height()});
        for (int value = line.min; value <= line.max; ++value)
            IsSample(line.editor) ? combo->addItem(SampleIcon(*combo, line.editor, value), QString())
                                  : combo->addItem(line.choices.value(value));
        connect(combo, &QComboBox::activated, this, [this, combo] {
            auto* self = const_cast<Delegate*>(this);
            emit self->commitData(combo);
            emit self->closeEditor(combo);
        });
        QTimer::singleShot(0, combo, &QComboBox::showPopup);
        return combo;
    }

    CPropertyGrid& m_tree;
};

CPropertyGrid::CPropertyGrid(QWidget* parent) : QTreeWidget(parent)
{
    setColumnCount(2);
    setHeaderHidden(true);
    setAlternatingRowColors(true);
    setUniformRowHeights(true);
    setIconSize({kSampleWidth, fontMetrics().height()});
    setIndentation(fontMetrics().height());
    setEditTriggers(NoEditTriggers); // see Edit
    setItemDelegate(new Delegate(*this));
    connect(this, &QTreeWidget::itemClicked, this, [this](QTreeWidgetItem* item, int column) {
        if (column == kValue || static_cast<Item*>(item)->Line().editor == Dialog) Edit(item);
    });
    connect(this, &QTreeWidget::itemActivated, this, [this](QTreeWidgetItem* item) {
        if (static_cast<Item*>(item)->Line().editor != None) Edit(item); // headings open by themselves
    });
    connect(this, &QTreeWidget::itemChanged, this, &CPropertyGrid::OnItemChanged);
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) { m_open[item->text(0)] = true; });
    connect(this, &QTreeWidget::itemCollapsed, this, [this](QTreeWidgetItem* item) { m_open[item->text(0)] = false; });
}

void CPropertyGrid::resizeEvent(QResizeEvent* event)
{
    QTreeWidget::resizeEvent(event);
    if (!std::exchange(m_hasWidth, true)) setColumnWidth(0, viewport()->width() * 11 / 20);
}

void CPropertyGrid::Show(std::vector<PropertyRow> lines)
{
    const QSignalBlocker blocker(this);
    Fill(*invisibleRootItem(), lines);
}

void CPropertyGrid::Fill(QTreeWidgetItem& parent, std::vector<PropertyRow>& lines)
{
    const auto isSame = [&](int i) {
        const PropertyRow& shown = static_cast<Item*>(parent.child(i))->Line();
        return shown.name == lines[size_t(i)].name && shown.editor == lines[size_t(i)].editor;
    };
    int same = 0;
    while (same < std::min(parent.childCount(), int(lines.size())) && isSame(same))
        ++same;
    while (parent.childCount() > same)
        delete parent.takeChild(parent.childCount() - 1);

    for (int i = 0; i < int(lines.size()); ++i) {
        const bool isNew = i >= same;
        if (isNew) parent.addChild(new Item);
        auto& item = static_cast<Item&>(*parent.child(i));
        PropertyRow& line = lines[size_t(i)];
        std::vector<PropertyRow> inner = std::move(line.lines);
        const bool open = line.open;
        item.Set(std::move(line), !inner.empty(), *this);
        Fill(item, inner);
        if (isNew) item.setExpanded(m_open.value(item.text(0), open));
    }
}

void CPropertyGrid::Edit(QTreeWidgetItem* item)
{
    auto& edited = static_cast<Item&>(*item);
    const PropertyRow line = edited.Line(); // the item may go while a dialog is open
    switch (line.editor) {
    case None:
        item->setExpanded(!item->isExpanded());
        break;
    case Switch: // the click did it already
        break;
    case Color:
        EditColor(edited);
        break;
    case Dialog:
        edited.Change({});
        break;
    case Font: {
        bool chosen = false;
        const QFont font = QFontDialog::getFont(&chosen, line.value.value<QFont>(), this);
        if (chosen) Guarded([&] { line.change(font); });
        break;
    }
    default:
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        editItem(item, kValue);
    }
}

// The menu of a colour button that stands there for as long as it is open.
void CPropertyGrid::EditColor(Item& item)
{
    const PropertyRow line = item.Line(); // the item may go while the menu is open
    auto* button = new CColorButton(viewport());
    button->setGeometry(visualItemRect(&item).intersected({columnViewportPosition(kValue), 0, width(), height()}));
    button->SetAutomatic(QColor(line.standard));
    button->SetColor(line.value.isValid() ? QColor(line.value.toUInt()) : QColor(Qt::transparent)); // or none of them
    connect(button, &CColorButton::Changed, this,
            [=] { Guarded([&] { line.change(button->Color().value_or(QColor(line.standard)).rgb()); }); });
    button->show();
    button->showMenu();
    button->deleteLater();
}

void CPropertyGrid::OnItemChanged(QTreeWidgetItem* item)
{
    const auto& changed = static_cast<Item&>(*item);
    if (changed.Line().editor == Switch) changed.Change(item->checkState(kValue) == Qt::Checked);
}
