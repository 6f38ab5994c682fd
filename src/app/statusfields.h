#pragma once

#include "view/commands.h"

#include <QLabel>

class QStatusBar;

// The fields of the status bar, made from the command table. Each is there while one of its kinds of window is in
// front.
class StatusFields {
public:
    StatusFields(QStatusBar& bar, const CommandTable& table);
    void Update(const Target& target);
    void SetText(int id, const QString& text);

private:
    struct Field {
        const StatusField* row;
        QLabel* label;
    };
    std::vector<Field> m_fields;
};
