#pragma once

#include "files/browser/mosaic.h"

#include <QWidget>

class CNumEdit;
class QCheckBox;
class QLabel;

// The parameters of a mosaic. The settings follow its fields at once.
class CPagePageset : public QWidget {
    Q_OBJECT
public:
    explicit CPagePageset(MosaicSettings& settings);

    void SetImageCount(int count); // an automatic grid follows it
    MosaicGrid Grid() const;
    const MosaicFont& Font() const { return m_font; }

signals:
    void Changed();

private:
    QWidget* MakeTextGroup();
    QWidget* MakeGridGroup();
    QWidget* MakeSizeGroup();
    CNumEdit* MakeNumber(const char* name, int min, int max, int value, std::function<void(int)> store = {});
    void ShowGrid(MosaicGrid grid);
    void ShowPageSize(QSize size);
    void ChooseFont();
    void ChoosePaper();

    MosaicSettings& m_settings;
    MosaicFont m_font = DefaultMosaicFont();
    QSize m_printerSize;
    int m_count = 0;
    QCheckBox *m_auto, *m_quarterSize;
    CNumEdit *m_rows, *m_columns, *m_width, *m_height;
    QLabel *m_fontName, *m_paper;
};
