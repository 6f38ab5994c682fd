#pragma once

#include "measure/objects/properties.h"

#include <QHash>
#include <QTreeWidget>

// A line of a property tree: a heading with further lines, something to read, or something to change.
struct PropertyRow {
    QString name;
    PropertyEditor editor = PropertyEditor::None;
    QVariant value{}; // what is read or changed; invalid: it differs between the objects that are shown together
    int min = 0, max = 0;
    QStringList choices{};
    QRgb standard = 0;                             // what "Default" stands for among the colours
    std::function<void(const QVariant&)> change{}; // inside Guarded
    std::vector<PropertyRow> lines{};
    bool open = false; // at first; later as the user had lines of this name
};

PropertyRow LineOf(const Property& property, const QVariant& value, const QVariant& standard);

// Something that labels can show.
struct LabelChoice {
    QString name;
    std::optional<bool> shown; // empty: by some of the objects that are shown together
    std::function<void(bool shown)> show;
};
PropertyRow LabelLine(std::vector<LabelChoice> choices); // a switch for each

// Names and values to read and to change. It is shown anew after every change of what it shows: lines that are the same
// stay, with what the user is typing there.
class CPropertyGrid : public QTreeWidget {
    Q_OBJECT
public:
    explicit CPropertyGrid(QWidget* parent = nullptr);
    void Show(std::vector<PropertyRow> lines);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    class Delegate;
    class Item;
    void Fill(QTreeWidgetItem& parent, std::vector<PropertyRow>& lines);
    void Edit(QTreeWidgetItem* item);
    void EditColor(Item& item);
    void OnItemChanged(QTreeWidgetItem* item);

    QHash<QString, bool> m_open; // by the names of lines that the user has opened or closed
    bool m_hasWidth = false;
};
