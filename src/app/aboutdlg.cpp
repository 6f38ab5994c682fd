#include "app/aboutdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

namespace {
// The outside libraries that the program is linked with.
constexpr const char* kLibraries =
    "Qt, OpenCV, FFTW, FFmpeg, libjpeg-turbo, libtiff, libpng, libwebp, OpenJPEG, giflib, LibRaw, "
    "CFITSIO, LuaJIT, libxlsxwriter, libzip, pugixml, dxflib, SQLite, unixODBC, QtKeychain, "
    "nlohmann-json, libsodium, zlib, bzip2";

QLabel* Line(const QString& text)
{
    auto* label = new QLabel(text);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    label->setWordWrap(true);
    return label;
}
} // namespace

CAboutDlg::CAboutDlg(const Edition& edition, QWidget* parent) : QDialog(parent)
{
    const QString product = edition.branding.app;
    setWindowTitle(glossan_string("ids_abouttitle", {product}));
    const int unit = fontMetrics().height();

    auto* icon = new QLabel;
    icon->setPixmap(ProgramIcon(edition.features.astronomy ? "orvalen-astro" : "orvalen").pixmap(unit * 5));

    QLabel* name = Line(product);
    QFont font = name->font();
    font.setPointSizeF(font.pointSizeF() * 1.8);
    name->setFont(font);

    auto* texts = new QVBoxLayout;
    texts->addWidget(name);
    texts->addWidget(Line(glossan_string("ids_version", {QLatin1String(ProgramVersionText)}) + u'\n' +
                          glossan_string(edition.features.astronomy ? "ids_editionastro" : "ids_editionmicro")));
    texts->addSpacing(unit);
    texts->addWidget(Line(glossan_string("ids_madewith", {QLatin1String(kLibraries)})));
    texts->addStretch();

    auto* top = new QHBoxLayout;
    top->setSpacing(unit * 2);
    top->addWidget(icon, 0, Qt::AlignTop);
    top->addLayout(texts, 1);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addWidget(buttons);
    glossan_dialog(this, "IDD_ABOUTBOX");
    setMinimumWidth(unit * 30);
}
