#pragma once

#include <QDialog>

class CNumEdit;

// Asks for an exact rectangle within an image. All four numbers must be even.
class CRoiDlg : public QDialog {
    Q_OBJECT
public:
    CRoiDlg(QWidget* parent, const QRect& rect, QSize image);
    QRect Rect() const;
    void accept() override;

private:
    CNumEdit* AddField(const QString& label, int value, int minimum, int maximum);

    const QSize m_image;
    CNumEdit *m_x, *m_y, *m_width, *m_height;
};
