#include "widgets/dialogplace.h"

#include "widgets/chosenfile.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"
#include "widgets/plaintexts.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QFormLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QRadioButton>
#include <QScrollBar>
#include <QTreeView>

using namespace Qt::StringLiterals;

void MoveToCorner(QDialog& dialog)
{
    if (!dialog.testAttribute(Qt::WA_Resized)) dialog.adjustSize();
    if (!dialog.parentWidget()) return;
    const QRect window = dialog.parentWidget()->window()->geometry();
    const int margin = 2 * dialog.fontMetrics().height();
    dialog.move(std::max(window.left(), window.right() - dialog.width() - margin),
                std::max(window.top(), window.bottom() - dialog.height() - 2 * margin));
}

// An estimate: the bar is the window manager's, with its own font and buttons. Qt appends the program's name.
static int TitleBarWidth(const QDialog& dialog)
{
    QFont font = dialog.font();
    font.setBold(true);
    const QFontMetrics metrics(font);
    const QString title = u"%1 — %2"_s.arg(dialog.windowTitle(), QApplication::applicationDisplayName());
    return std::min(metrics.horizontalAdvance(title) + 7 * metrics.height(), 26 * metrics.height());
}

DialogTitleRoom::DialogTitleRoom()
{
    qApp->installEventFilter(this);
}

// Qt gives size, type and date fixed widths that cut them.
static void ShowWholeColumns(QFileDialog& dialog)
{
    const auto* files = dialog.findChild<QTreeView*>(u"treeView"_s); // none in the desktop's own dialog
    if (!files) return;
    for (int column = 0; column < files->header()->count(); ++column)
        files->header()->setSectionResizeMode(column,
                                              column > 0 ? QHeaderView::ResizeToContents : QHeaderView::Stretch);
    dialog.resize(dialog.sizeHint().expandedTo({dialog.fontMetrics().height() * 50, 0}));
}

// The line of all types of images would make the dialog wider than the screen.
static void BoundFileTypes(QFileDialog& dialog)
{
    auto* types = dialog.findChild<QComboBox*>(u"fileTypeCombo"_s); // none in the desktop's own dialog
    if (!types) return;
    types->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    const auto showTip = [types] { types->setToolTip(WrapTip(types->currentText())); };
    QObject::connect(types, &QComboBox::currentTextChanged, types, showTip);
    showTip();
}

// The list of files reads its folders on a thread of its own. When the dialog goes, it would wait for that thread, and
// the window with it.
static void LeaveListOfFiles(QFileDialog& dialog)
{
    if (auto* files = dialog.findChild<QFileSystemModel*>()) files->setParent(nullptr); // until the program ends
}

// Qt looks at the chosen file on the window's thread, which would freeze if the drive has fallen silent since the
// dialog was opened. So the drive is asked first, behind a progress dialog.
static void AskDriveFirst(QFileDialog& dialog)
{
    auto* buttons = dialog.findChild<QDialogButtonBox*>(u"buttonBox"_s); // none in the desktop's own dialog
    if (!buttons) return;
    static auto* const icons = new QFileIconProvider; // the dialog's own would go with it
    dialog.setIconProvider(icons);
    const QLineEdit* name = NameEdit(dialog);
    const auto accept = [&dialog, name] {
        Guarded([&] {
            QString path = name->text();
            if (path.startsWith(u"~/"_s)) path.replace(0, 1, QDir::homePath()); // as the dialog reads it
            path = dialog.directory().filePath(path);
            try {
                WorkOnFile(&dialog, path, [path] { QFileInfo::exists(path); });
            } catch (const Cancelled&) {
                LeaveListOfFiles(dialog);
                throw;
            }
            if (dialog.isVisible()) static_cast<QDialog&>(dialog).accept(); // it may have been closed meanwhile
        });
    };
    QObject::disconnect(buttons, &QDialogButtonBox::accepted, &dialog, nullptr);
    QObject::disconnect(name, &QLineEdit::returnPressed, &dialog, nullptr);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, accept);
    QObject::connect(name, &QLineEdit::returnPressed, &dialog, accept);
}

// Columns that share a list would get narrower than their titles.
static void ShowWholeTitles(const QHeaderView& header)
{
    if (header.orientation() != Qt::Horizontal || header.isHidden()) return;
    int fixed = 0, stretched = 0, widest = 0;
    for (int column = 0; column < header.count(); ++column) {
        if (header.isSectionHidden(column)) continue;
        const int width = header.sectionSizeHint(column);
        const bool stretches = header.sectionResizeMode(column) == QHeaderView::Stretch;
        stretches ? ++stretched : fixed += std::max(width, header.sectionSize(column));
        if (stretches) widest = std::max(widest, width);
    }
    if (!stretched) return; // the user sets the widths, and can scroll
    auto* list = static_cast<QAbstractScrollArea*>(header.parentWidget());
    const int frame = 2 * list->frameWidth() + list->verticalScrollBar()->sizeHint().width();
    list->setMinimumWidth(std::max(list->minimumWidth(), fixed + stretched * widest + frame));
}

// The room is asked of the layout, since one of a fixed size overrules the dialog's minimum.
bool DialogTitleRoom::eventFilter(QObject* watched, QEvent* event)
{
    auto* files = event->type() == QEvent::Show ? qobject_cast<QFileDialog*>(watched) : nullptr;
    if (files) ShowWholeColumns(*files);
    auto* dialog = event->type() == QEvent::Polish ? qobject_cast<QDialog*>(watched) : nullptr;
    if (!dialog || qobject_cast<const QMessageBox*>(dialog)) return false;
    if (auto* polished = qobject_cast<QFileDialog*>(dialog)) {
        BoundFileTypes(*polished);
        AskDriveFirst(*polished);
        QObject::connect(polished, &QObject::destroyed, ShowHiddenPlaces); // it has stored the others by then
    }
    for (const QHeaderView* header : dialog->findChildren<QHeaderView*>())
        ShowWholeTitles(*header);
    for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
        if (qobject_cast<QCheckBox*>(button) || qobject_cast<QRadioButton*>(button))
            button->setText(WrapTip(button->text())); // else a long one would widen the dialog beyond a small screen
    const auto strut = [dialog] {
        return new QSpacerItem(TitleBarWidth(*dialog), 0, QSizePolicy::Minimum, QSizePolicy::Fixed);
    };
    if (auto* column = qobject_cast<QVBoxLayout*>(dialog->layout()))
        column->addItem(strut());
    else if (auto* grid = qobject_cast<QGridLayout*>(dialog->layout()))
        grid->addItem(strut(), grid->rowCount(), 0, 1, -1);
    else if (auto* form = qobject_cast<QFormLayout*>(dialog->layout()))
        form->setItem(form->rowCount(), QFormLayout::SpanningRole, strut());
    return false;
}
