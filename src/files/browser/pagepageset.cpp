#include "files/browser/pagepageset.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QFontDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPageSetupDialog>
#include <QPrinter>
#include <QRadioButton>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {
constexpr int kMaxMosaicCells = 100000, kMaxMosaicSpacing = 1000, kMaxMosaicText = 259;

int ThousandthsOfInch(double millimetres)
{
    return int(std::llround(millimetres * 100) * 100 / 254);
}
} // namespace

CPagePageset::CPagePageset(MosaicSettings& settings) : m_settings(settings), m_printerSize(settings.page)
{
    auto* grid = new QGridLayout(this);
    grid->addWidget(MakeTextGroup(), 0, 0, 1, 2);
    grid->addWidget(MakeGridGroup(), 1, 0);
    grid->addWidget(MakeSizeGroup(), 1, 1);
    grid->setRowStretch(2, 1);
    glossan_dialog(this, "IDD_PROPPAGE_MOSAICSET");
}

CNumEdit* CPagePageset::MakeNumber(const char* name, int min, int max, int value, std::function<void(int)> store)
{
    auto* edit = new CNumEdit(min, max, CNumEdit::Policy::Refuse);
    edit->setObjectName(name);
    edit->SetValue(value);
    connect(edit, &CNumEdit::TextEdited, this, &CPagePageset::Changed);
    connect(edit, &CNumEdit::ValueChanged, this, [this, store](double number) {
        if (store) store(int(number));
        emit Changed();
    });
    return edit;
}

QWidget* CPagePageset::MakeTextGroup()
{
    auto* group = new QGroupBox(u"Text"_s);
    auto* form = new QFormLayout(group);
    for (const auto& [label, text] : {std::pair(u"Title"_s, &m_settings.title), {u"Footer"_s, &m_settings.footer}}) {
        auto* edit = new QLineEdit(*text);
        edit->setObjectName(label);
        edit->setMaxLength(kMaxMosaicText);
        connect(edit, &QLineEdit::textChanged, this, [this, stored = text](const QString& typed) {
            *stored = typed;
            emit Changed();
        });
        form->addRow(label, edit);
    }
    auto* row = new QHBoxLayout;
    AddButton(*row, "font", u"Font..."_s, [this] { ChooseFont(); });
    row->addWidget(m_fontName = new QLabel(u"System font"_s), 1);
    form->addRow(QString(), row);
    return group;
}

QWidget* CPagePageset::MakeGridGroup()
{
    auto* group = new QGroupBox(u"Arrangement"_s);
    auto* form = new QFormLayout(group);
    form->addRow(m_auto = new QCheckBox(u"Auto"_s));
    m_auto->setObjectName("auto");
    form->addRow(u"Rows"_s, m_rows = MakeNumber("rows", 1, kMaxMosaicCells, 1));
    form->addRow(u"Columns"_s, m_columns = MakeNumber("columns", 1, kMaxMosaicCells, 1));
    form->addRow(u"Row spacing"_s, MakeNumber("rowSpacing", 0, kMaxMosaicSpacing, m_settings.rowSpacing,
                                              [this](int spacing) { m_settings.rowSpacing = spacing; }));
    form->addRow(u"Col spacing"_s, MakeNumber("columnSpacing", 0, kMaxMosaicSpacing, m_settings.columnSpacing,
                                              [this](int spacing) { m_settings.columnSpacing = spacing; }));
    connect(m_auto, &QCheckBox::toggled, this, [this](bool automatic) {
        m_rows->setEnabled(!automatic);
        m_columns->setEnabled(!automatic);
        if (automatic) ShowGrid(ArrangementFor(m_count));
        emit Changed();
    });
    m_auto->setChecked(true);
    return group;
}

QWidget* CPagePageset::MakeSizeGroup()
{
    auto* group = new QGroupBox(u"Page size"_s);
    auto* form = new QFormLayout(group);
    auto *defaultSize = new QRadioButton(u"Default size"_s), *printerSize = new QRadioButton(u"Use printer's size"_s);
    defaultSize->setObjectName("defaultSize");
    form->addRow(defaultSize);
    form->addRow(printerSize);
    auto* row = new QHBoxLayout;
    row->addWidget(m_paper = new QLabel(u"8267 x 11692"_s), 1);
    QPushButton* change = AddButton(*row, "change", u"Change..."_s, [this] { ChoosePaper(); });
    form->addRow(row);
    form->addRow(m_quarterSize = new QCheckBox(u"Use 1/4 Size"_s));
    m_quarterSize->setObjectName("quarterSize");
    m_quarterSize->setChecked(true);
    form->addRow(u"Width"_s, m_width = MakeNumber("width", kMinMosaicSide, kMaxMosaicSide, m_settings.page.width(),
                                                  [this](int width) { m_settings.page.setWidth(width); }));
    form->addRow(u"Height"_s, m_height = MakeNumber("height", kMinMosaicSide, kMaxMosaicSide, m_settings.page.height(),
                                                    [this](int height) { m_settings.page.setHeight(height); }));

    connect(m_quarterSize, &QCheckBox::toggled, this, [this](bool quarter) {
        m_printerSize = quarter ? QSize(m_printerSize.width() / 4, m_printerSize.height() / 4) : m_printerSize * 4;
        ShowPageSize(m_printerSize);
    });
    connect(printerSize, &QRadioButton::toggled, this, [this, change](bool ofPrinter) {
        change->setEnabled(ofPrinter);
        m_quarterSize->setEnabled(ofPrinter);
        m_width->setEnabled(!ofPrinter);
        m_height->setEnabled(!ofPrinter);
        ShowPageSize(ofPrinter ? m_printerSize : kDefaultMosaicPage);
    });
    printerSize->setChecked(true);
    return group;
}

void CPagePageset::SetImageCount(int count)
{
    m_count = count;
    if (m_auto->isChecked() || count == 0) ShowGrid(ArrangementFor(count));
}

MosaicGrid CPagePageset::Grid() const
{
    return {m_rows->GetInt(), m_columns->GetInt()};
}

void CPagePageset::ShowGrid(MosaicGrid grid)
{
    m_rows->SetValue(grid.rows);
    m_columns->SetValue(grid.columns);
}

// One that is too large keeps its shape.
void CPagePageset::ShowPageSize(QSize size)
{
    const QSize most(kMaxMosaicSide, kMaxMosaicSide);
    if (size.boundedTo(most) != size) size.scale(most, Qt::KeepAspectRatio);
    size = size.expandedTo({kMinMosaicSide, kMinMosaicSide});
    m_width->SetValue(size.width());
    m_height->SetValue(size.height());
}

void CPagePageset::ChooseFont()
{
    bool isChosen = false;
    QFont font = QFontDialog::getFont(&isChosen, this);
    if (!isChosen) return;
    m_fontName->setText(u"%1  %2"_s.arg(font.family()).arg(int(std::ceil(font.pointSizeF()))));
    font.setPixelSize(QFontInfo(font).pixelSize()); // as large on the page as on the screen
    m_font = {font, font.pixelSize()};
    emit Changed();
}

void CPagePageset::ChoosePaper()
{
    QPrinter printer(QPrinter::HighResolution);
    if (QPageSetupDialog(&printer, this).exec() != QDialog::Accepted) return;
    const QSizeF paper = printer.pageLayout().fullRect(QPageLayout::Millimeter).size(); // inches come rounded
    const int width = ThousandthsOfInch(paper.width()), height = ThousandthsOfInch(paper.height());
    const int64_t dpi = printer.resolution(), divisor = m_quarterSize->isChecked() ? 4000 : 1000;
    m_paper->setText(u"%1 x %2"_s.arg(width).arg(height));
    m_printerSize = {int(width * dpi / divisor), int(height * dpi / divisor)};
    ShowPageSize(m_printerSize);
}
