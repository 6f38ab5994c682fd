#pragma once

#include <QPushButton>
#include <array>

// The button of one position of a wheel or a nosepiece. A bar at its left edge marks where the device stands.
class CMarkButton : public QPushButton {
public:
    explicit CMarkButton(QWidget* parent = nullptr);
    void SetCaption(const QString& caption); // shortened where it doesn't fit; the tip has all of it
    const QString& Caption() const { return m_caption; }
    void SetMarked(bool marked);
    bool IsMarked() const { return m_marked; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_caption;
    bool m_marked = false;
};

// A row of such buttons, all of one width. At first they show their numbers, from 1 on.
class ImplMarkButton : public QWidget {
    Q_OBJECT
public:
    static constexpr int kMaxButtons = 9;
    explicit ImplMarkButton(QWidget* parent = nullptr);

    void LayoutMarkButtons(int count); // shows so many
    CMarkButton& Button(int index) const { return *m_buttons.at(size_t(index)); }
    void SetMark(int index); // -1: none
    int Mark() const;

signals:
    void Clicked(int index);

private:
    std::array<CMarkButton*, kMaxButtons> m_buttons;
};
