#pragma once

#include <QListWidget>

class CScopeView;

QString NameOf(const CScopeView& view); // as in the title of its window

// Open images to tick, each with a small picture of it and its name.
class ImageList : public QListWidget {
    Q_OBJECT
public:
    explicit ImageList(const QList<CScopeView*>& views, QWidget* parent = nullptr);

    void Check(int row, bool checked = true);
    QList<CScopeView*> Checked() const;
    QSize sizeHint() const override; // room for all entries, up to a handful

private:
    QList<CScopeView*> m_views;
};
