#pragma once

#include <QObject>

class QKeyEvent;
class QWidget;

// What is typed in the field counts now, and the keys stay there.
void EndTyping(QWidget& typedIn);

// While it exists, the keys do what users expect in every dialog and on every desktop: what is typed first replaces
// what the first field holds, a click on a button leaves the keys where they are, Tab goes through the buttons as they
// are seen, and Return means the marked one, or the one that has the keys.
class DialogKeys : public QObject {
public:
    DialogKeys();
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool IsHeldButton(const QKeyEvent& press) const;

    std::pair<int, quint64> m_released; // the last key, and when
};
