#pragma once

#include "platform/sarnix/cameraoptions.h"

#include <QWidget>
#include <functional>

class QComboBox;

// A labelled list of values whose texts are the program's, not the camera's.
class CChoiceList : public QWidget {
public:
    using Items = std::vector<std::pair<int, QString>>;
    CChoiceList(const QString& name, const Items& items, std::function<void(int value)> chosen); // it may throw

    void SetItems(const Items& items);
    void ShowValue(OptionValue value); // one that isn't listed shows as the first
    int Value() const;

private:
    QComboBox* m_list;
};
