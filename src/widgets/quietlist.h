#pragma once

#include <QAbstractItemView>

// A list that also changes while the keys go elsewhere. Qt tells screen readers of a focus in it each time.
template <class List> class QuietList : public List {
public:
    using List::List;

protected:
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override
    {
        this->hasFocus() ? List::currentChanged(current, previous)
                         : QAbstractItemView::currentChanged(current, previous);
    }
};
