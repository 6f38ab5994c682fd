#pragma once

#include "multi/composite/composition.h"
#include "multi/composite/dyetable.h"
#include "widgets/listctrlcy.h"

// The channels of a composite: for each a check box, its colour and a text.
class CListCtrlEx : public CListCtrlCy {
    Q_OBJECT
public:
    struct Row {
        int channel; // its index in the composition
        bool enabled;
        QColor color; // invalid: the background
        QString text, tip;
    };

    explicit CListCtrlEx(const char* textTitle);
    void Show(const std::vector<Row>& rows); // the selection stays while the same channels do
    void SelectChannel(int channel);
    std::vector<int> SelectedChannels() const;

signals:
    void Toggled(int channel, bool enabled);
    void DragStarted(int channel);

protected:
    void startDrag(Qt::DropActions) override;
};

// The tip of a channel's row. withExposure: the camera reports how it is set.
QString ChannelTip(const CompositeChannel& channel, const DyeNameMap& dyes, bool withExposure);
