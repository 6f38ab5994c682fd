/*
 * Edits one kernel as a grid of numbers around an anchor cell and puts the outcome into the
 * caller's list. The constructor makes the widgets once; BuildGrid then picks the cells in use for
 * a size, so m_cells is indexed by row times m_size.width() plus column. Kernel() turns cells into
 * taps relative to the anchor, the reverse of the constructor's loop. OnSizeChanged refuses bad
 * sizes by throwing Failure, and accept() closes the dialog only after StoreKernel() agrees.
 */
#include "process/filter/kerstructdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

constexpr int kMaxNameLength = 48;
constexpr int kAnchorFrame = 2; // pixels

class CFillDialog : public QDialog {
public:
    explicit CFillDialog(QWidget* parent) : QDialog(parent), m_value(new CNumEdit(0, 100, CNumEdit::Policy::Refuse))
    {
        setWindowTitle(u"Fill Value"_s);
        m_value->SetValue(1);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(m_value);
        layout->addWidget(MakeOkCancel(this));
        glossan_dialog(this, "IDD_FILLDIALOG");
    }
    int Value() const { return m_value->GetInt(); }

private:
    CNumEdit* m_value;
};

CNumEdit* MakeEdit(const QString& name, int min, int max, int value)
{
    auto* edit = new CNumEdit(min, max, CNumEdit::Policy::Refuse);
    edit->setObjectName(name);
    edit->SetValue(value);
    return edit;
}

QSize CellSize(const QWidget& dialog)
{
    const QFontMetrics font = dialog.fontMetrics();
    return {font.horizontalAdvance(u"-0000"_s) + 12, font.height() + 12};
}

} // namespace

CKerStructDlg::CKerStructDlg(QWidget* parent, KernelList& list, KernelKind kind, const KERNAL& edited)
    : QDialog(parent), m_list(list), m_kind(kind), m_boost(edited.boost), m_name(new QLineEdit(edited.name)),
      m_width(MakeEdit(u"width"_s, 1, kMaxKernelSize, edited.width)),
      m_height(MakeEdit(u"height"_s, 1, kMaxKernelSize, edited.height)), m_xOffset(MakeEdit(u"xOffset"_s, 0, 0, 0)),
      m_yOffset(MakeEdit(u"yOffset"_s, 0, 0, 0)), m_grid(new QGridLayout)
{
    setWindowTitle(u"Edit Kernel"_s);
    m_name->setObjectName(u"name"_s);
    m_name->setMaxLength(kMaxNameLength);
    MakeLayout();
    // BuildGrid goes first: it sets the range of the offsets and fills m_cells, which the anchor
    // and the taps below rely on.
    BuildGrid({edited.width, edited.height});
    MoveAnchor({edited.xOffset, edited.yOffset});
    // A tap's dy counts upwards while rows count downwards. With width 3 and the anchor at (1, 1),
    // the tap dx 1, dy 1 lands in cell (1 - 1) * 3 + 1 + 1 = 2, the top right one. A morphological
    // weight of 0 is shown as 1, because a cell with 0 means no tap.
    for (const Tap& tap : edited.taps)
        m_cells[(edited.yOffset - tap.dy) * edited.width + edited.xOffset + tap.dx]->SetValue(
            kind == KernelKind::Morphological && tap.weight == 0 ? 1 : tap.weight);
    // Read back from the cells, not copied from edited, so that StoreKernel() compares two kernels
    // made in the same way.
    m_opened = Kernel();

    for (CNumEdit* size : {m_width, m_height}) {
        connect(size, &CNumEdit::Stepped, this, [this] { Guarded([this] { OnSizeChanged(true); }); });
        connect(size, &CNumEdit::editingFinished, this, [this] { Guarded([this] { OnSizeChanged(false); }); });
    }
    for (CNumEdit* offset : {m_xOffset, m_yOffset})
        connect(offset, &CNumEdit::ValueChanged, this, &CKerStructDlg::FrameAnchor);
    glossan_dialog(this, "IDD_KERSTRUCT");
}

void CKerStructDlg::MakeLayout()
{
    auto* size = new QHBoxLayout;
    size->addWidget(m_width);
    size->addWidget(new QLabel(u"X"_s));
    size->addWidget(m_height);
    size->addStretch();
    AddButton(*size, "fill", u"Fill"_s, [this] { OnFill(); });
    auto* form = new QFormLayout;
    form->addRow(u"Name"_s, m_name);
    form->addRow(u"Kernel Size"_s, size);

    auto* area = new QFrame; // has room for the largest grid, so that the dialog keeps its size
    area->setFrameShape(QFrame::StyledPanel);
    area->setMinimumSize(CellSize(*this) * kMaxKernelSize + QSize(8, 8));
    area->setLayout(m_grid);
    m_grid->setSpacing(0);
    m_grid->setContentsMargins({});
    m_grid->setAlignment(Qt::AlignCenter);
    MakeCells();

    auto* offsets = new QHBoxLayout;
    for (const auto& [text, edit] : {std::pair{u"X Offset"_s, m_xOffset}, {u"Y Offset"_s, m_yOffset}}) {
        offsets->addWidget(new QLabel(text));
        offsets->addWidget(edit);
        offsets->addStretch();
    }

    auto* layout = new QVBoxLayout(this);
    layout->addLayout(form);
    layout->addWidget(area, 1);
    layout->addLayout(offsets);
    layout->addWidget(MakeOkCancel(this));
}

// Cells are only ever hidden: the click that ends the typing of a size may be on its way to one.
void CKerStructDlg::MakeCells()
{
    // The index here counts kMaxKernelSize cells to a row, unlike m_cells, where a row has
    // m_size.width(). BuildGrid finds the edit through its frame, so a frame must hold just one
    // CNumEdit.
    for (int index = 0; index < kMaxKernelSize * kMaxKernelSize; ++index) {
        CNumEdit* cell = MakeEdit(u"cell%1"_s.arg(index), -INT32_MAX, INT32_MAX, 0);
        cell->ShowSpinButtons(false);
        cell->setAlignment(Qt::AlignCenter);
        cell->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        auto* frame = new QWidget;
        frame->setFixedSize(CellSize(*this));
        frame->setBackgroundRole(QPalette::Highlight);
        auto* inside = new QHBoxLayout(frame);
        inside->setContentsMargins(QMargins() + kAnchorFrame);
        inside->addWidget(cell);
        m_grid->addWidget(frame, index / kMaxKernelSize, index % kMaxKernelSize);
    }
}

void CKerStructDlg::BuildGrid(QSize size)
{
    m_size = size;
    m_xOffset->SetRange(0, size.width() - 1);
    m_yOffset->SetRange(0, size.height() - 1);
    m_cells.clear();
    for (int row = 0; row < kMaxKernelSize; ++row)
        for (int column = 0; column < kMaxKernelSize; ++column) {
            QWidget* frame = m_grid->itemAtPosition(row, column)->widget();
            auto* cell = frame->findChild<CNumEdit*>();
            const bool used = row < size.height() && column < size.width();
            cell->SetValue(0);
            frame->setVisible(used);
            if (used) m_cells << cell;
        }
}

void CKerStructDlg::MoveAnchor(QPoint anchor)
{
    m_xOffset->SetValue(anchor.x());
    m_yOffset->SetValue(anchor.y());
    FrameAnchor();
}

void CKerStructDlg::FrameAnchor()
{
    // The frame's background shows in the margin around the cell. With width 5 and the anchor at
    // (2, 1) it is cell 1 * 5 + 2 = 7.
    const int anchor = m_yOffset->GetInt() * m_size.width() + m_xOffset->GetInt();
    for (int index = 0; index < m_cells.size(); ++index)
        m_cells[index]->parentWidget()->setAutoFillBackground(index == anchor);
    update();
}

// A grid of another size begins empty.
void CKerStructDlg::OnSizeChanged(bool stepped)
{
    // Text that is no number converts to 0 and so gets the second message. The throw comes before
    // BuildGrid, so the grid and its numbers survive a bad size.
    for (const auto& [edit, shown] : {std::pair{m_width, m_size.width()}, {m_height, m_size.height()}}) {
        if (edit->IsValid() == CNumEdit::Validity::Valid) continue;
        const bool tooLarge = edit->text().toDouble() > kMaxKernelSize;
        edit->SetValue(shown);
        throw Failure(tooLarge ? "ids_pdexceed" : "ids_pdkernelsize");
    }
    const QSize size(m_width->GetInt(), m_height->GetInt());
    // editingFinished also comes when the focus leaves an unchanged edit, and StoreKernel() calls
    // this as well; going on would wipe the cells.
    if (size == m_size) return;
    // Typing centres the anchor; stepping does too, unless the old offset lies outside. Stepping
    // from 5 to 4 with offset 4 gives 0, with offset 3 it gives (4 - 1) / 2 = 1.
    const auto placed = [stepped](int offset, int length) {
        return stepped && offset >= length ? 0 : (length - 1) / 2;
    };
    const QPoint anchor(placed(m_xOffset->GetInt(), size.width()), placed(m_yOffset->GetInt(), size.height()));
    BuildGrid(size);
    MoveAnchor(anchor);
}

void CKerStructDlg::OnFill()
{
    CFillDialog dialog(this);
    if (dialog.exec() != Accepted) return;
    for (CNumEdit* cell : m_cells)
        cell->SetValue(dialog.Value());
}

KERNAL CKerStructDlg::Kernel() const
{
    // The size is taken from m_size, which the cells match, as the edits may hold half-typed
    // numbers.
    KERNAL kernel{m_name->text(), m_size.width(), m_size.height(), m_xOffset->GetInt(), m_yOffset->GetInt(), m_boost};
    for (int index = 0; index < m_cells.size(); ++index)
        if (const int number = m_cells[index]->GetInt())
            kernel.taps.push_back({index % kernel.width - kernel.xOffset, kernel.yOffset - index / kernel.width,
                                   m_kind == KernelKind::Morphological && number == 1 ? 0 : number});
    return kernel;
}

bool CKerStructDlg::StoreKernel()
{
    if (m_name->text().trimmed().isEmpty()) throw Failure("ids_pdmustname");
    // Takes over a size that is still being typed. If it differs, the grid is now empty and the
    // check for taps below throws.
    OnSizeChanged(false);
    const KERNAL kernel = Kernel();
    if (kernel.taps.empty()) throw Failure("ids_pdinputvalue");
    m_row = FindKernel(m_list, kernel.name);
    if (m_row >= 0) {
        // An unchanged kernel that the list already has by name needs neither a question nor a
        // write; m_row points to it.
        if (kernel == m_opened) return true;
        if (!AskYesNo(this, glossan_string("ids_pdoverwrite", {m_list[m_row].name}))) return false;
    }
    m_row = PutKernel(m_list, kernel);
    return true;
}

void CKerStructDlg::accept()
{
    // A Failure or a No skips QDialog::accept(), so the dialog stays open for another try.
    Guarded([this] {
        if (StoreKernel()) QDialog::accept();
    });
}
