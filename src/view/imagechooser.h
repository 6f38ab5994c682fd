#pragma once

#include "view/chosenimage.h"

#include <QWidget>
#include <vector>

class QListWidget;
class QPushButton;

// Two lists: the open images, and those that the user takes from them, in the order of taking. Its dialog translates
// it.
class ImageChooser : public QWidget {
    Q_OBJECT
public:
    struct Labels {
        QString available, selected, addAll, remove;
    };
    enum class Sizes { Any, Same }; // Same: one that differs from the first is refused with a message

    ImageChooser(QList<ChosenImage> candidates, const Labels& labels, Sizes sizes, QWidget* parent = nullptr);

    void AllowRepeats() { m_repeats = true; } // an image may be taken more than once
    void SelectAvailable(int index);
    void Require(int count, QPushButton* ok); // which is grey until so many are taken

    int Count() const { return int(m_chosen.size()); }
    QList<ChosenImage> Chosen() const;

signals:
    void Changed();

private:
    void Add(bool all);
    void Remove(bool all);
    void UpdateButtons();

    QList<ChosenImage> m_candidates;
    std::vector<int> m_chosen; // indexes of candidates
    Sizes m_sizes;
    bool m_repeats = false;
    QListWidget *m_available, *m_selected;
    QPushButton *m_add, *m_addAll, *m_remove, *m_clear;
};
