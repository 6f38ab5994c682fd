#include "widgets/fileproperties.h"

#include "base/failure.h"
#include "base/text.h"
#include "platform/glossan/glossan.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QLabel>
#include <QMimeDatabase>

using namespace Qt::StringLiterals;

void ShowFileProperties(QWidget* parent, const QString& path)
{
    const QFileInfo file(path);
    if (!file.exists()) throw Failure("ids_filenofound", {path});
    QDialog dialog(parent);
    dialog.setWindowTitle(u"Properties"_s);
    auto* form = new QFormLayout(&dialog);
    const std::pair<QString, QString> rows[] = {
        {u"Name:"_s, file.fileName()},
        {u"Folder:"_s, file.path()},
        {u"Shortcut to:"_s, file.symLinkTarget()},
        {u"Type:"_s, QMimeDatabase().mimeTypeForFile(file.canonicalFilePath()).comment()},
        {u"Size:"_s, BytesToText(file.size())},
        {u"Modified:"_s, QLocale().toString(file.lastModified(), QLocale::ShortFormat)},
        {u"Owner:"_s, file.owner()}};
    for (const auto& [label, text] : rows) {
        if (text.isEmpty()) continue;
        auto* value = new QLabel(text);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        form->addRow(label, value);
    }
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    form->addRow(buttons);
    glossan_dialog(&dialog, "IDD_FILEPROPERTIES");
    dialog.exec();
}
