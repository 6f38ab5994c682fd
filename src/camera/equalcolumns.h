#pragma once

#include <QLayout>

// Puts its widgets side by side in equal columns, and those whose texts have no room there into further rows.
class EqualColumns : public QLayout {
public:
    explicit EqualColumns(QWidget* parent = nullptr);
    ~EqualColumns() override;

    void addItem(QLayoutItem* item) override { m_items.push_back(item); }
    int count() const override { return int(m_items.size()); }
    QLayoutItem* itemAt(int index) const override { return m_items.value(index); }
    QLayoutItem* takeAt(int index) override { return index < count() ? m_items.takeAt(index) : nullptr; }

    Qt::Orientations expandingDirections() const override { return {}; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override { return minimumSize(); }
    QSize minimumSize() const override;
    void setGeometry(const QRect& room) override;

private:
    QList<QLayoutItem*> Shown() const;
    int Columns(int width) const;
    int RowHeight() const;
    int Gap() const;
    QList<QLayoutItem*> m_items;
};
