#pragma once

#include <QAbstractButton>

class QVBoxLayout;

// A part of the camera pane: a heading that opens and closes what is below it.
class CPanelGroup : public QWidget {
    Q_OBJECT
public:
    CPanelGroup(const QString& title, const QIcon& icon, QWidget* parent = nullptr);
    void SetContent(QWidget* content);
    void SetOpen(bool open);
    bool IsOpen() const { return m_heading->isChecked(); }

signals:
    void Toggled(bool open);
    void OpenedByUser();

private:
    void OnToggled(bool open);
    QAbstractButton* m_heading;
    QVBoxLayout* m_layout;
    QWidget* m_content = nullptr;
};
