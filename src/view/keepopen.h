#pragma once

class CScopeView;
class ViewLayer;

// Prevents a window from closing while its picture is processed or saved.
class KeepOpen {
public:
    explicit KeepOpen(CScopeView& view);
    ~KeepOpen();
    KeepOpen(const KeepOpen&) = delete;

private:
    CScopeView& m_view;
    ViewLayer* const m_layer;
};
