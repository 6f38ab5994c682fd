#include "files/browser/register.h"

#include "files/browser/pagepageset.h"
#include "platform/glossan/glossan.h"
#include "view/imagechooser.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QTabWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
class CPageImgList : public ImageChooser {
public:
    explicit CPageImgList(QList<ChosenImage> images)
        : ImageChooser(std::move(images), {u"Available"_s, u"Selected"_s, u"Add all>>"_s, u"Remove"_s}, Sizes::Any)
    {
        AllowRepeats();
        SelectAvailable(1);
        layout()->unsetContentsMargins();
        glossan_dialog(this, "IDD_PROPPAGE_MOSAICMEDIUM");
    }
};

// Chooses the images of a mosaic and its parameters. What has changed is made into pages on the way back to the images,
// and by Apply and OK.
class CMosaicSheet : public QDialog {
public:
    CMosaicSheet(Shell& shell, QList<ChosenImage> images, MosaicSettings& settings)
        : QDialog(shell.Window()), m_shell(shell), m_settings(settings), m_tabs(new QTabWidget),
          m_images(new CPageImgList(std::move(images))), m_parameters(new CPagePageset(settings))
    {
        setWindowTitle(glossan_string("ids_mosaicimages"));
        m_tabs->addTab(m_images, glossan_string("ids_mosaicimage"));
        m_tabs->addTab(m_parameters, glossan_string("ids_mosaicpar"));
        QDialogButtonBox* buttons = MakeOkCancel(this);
        m_apply = buttons->addButton(QDialogButtonBox::Apply);
        m_apply->setObjectName("apply");
        m_apply->setEnabled(false);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(m_tabs);
        layout->addWidget(buttons);

        connect(m_parameters, &CPagePageset::Changed, this, &CMosaicSheet::SetPagesDirty);
        m_images->Require(1, buttons->button(QDialogButtonBox::Ok));
        connect(m_images, &ImageChooser::Changed, this, [this] {
            m_parameters->SetImageCount(m_images->Count());
            SetPagesDirty();
        });
        connect(m_apply, &QPushButton::clicked, this, &CMosaicSheet::Apply);
        connect(m_tabs, &QTabWidget::currentChanged, this, [this](int tab) {
            if (tab == 0) Apply();
        });
    }

    void accept() override
    {
        if (Apply()) QDialog::accept();
    }

private:
    void SetPagesDirty() { m_apply->setEnabled(m_images->Count() > 0); }

    bool Apply()
    {
        if (!m_apply->isEnabled()) return true;
        const bool isMade = Guarded([this] { OpenPages(); });
        m_apply->setEnabled(!isMade);
        if (!isMade) m_tabs->setCurrentWidget(m_parameters); // where it can be mended
        return isMade;
    }

    void OpenPages()
    {
        CommitNumbers(m_parameters);
        std::vector<MosaicImage> images;
        Progress unwatched; // open images have their pixels at hand
        for (const ChosenImage& chosen : m_images->Chosen()) {
            LoadedImage loaded = chosen.load(unwatched);
            images.push_back({chosen.title, std::move(loaded.image), std::move(loaded.info)});
        }
        const MosaicFont& font = m_parameters->Font();
        const auto pages = LayoutPages(m_settings, m_parameters->Grid(), int(images.size()), font);

        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
        const auto restore = qScopeGuard(QGuiApplication::restoreOverrideCursor);
        for (int page = 1; page <= std::ssize(pages); ++page)
            m_shell.OpenImageWindow({DrawMosaicPage(m_settings, font, pages, images, page)});
    }

    Shell& m_shell;
    MosaicSettings& m_settings;
    QTabWidget* m_tabs;
    CPageImgList* m_images;
    CPagePageset* m_parameters;
    QPushButton* m_apply; // enabled while there are pages to make
};

QList<ChosenImage> MosaicSources(Shell& shell)
{
    QList<ChosenImage> images;
    for (CScopeView* view : shell.OpenViewList())
        if (ChosenImage image = ChosenImage::OfView(*view); image.bitCount) images.push_back(std::move(image));
    return images;
}
} // namespace

void RegisterMosaic(CommandTable& table)
{
    table.Add(Command{.id = {CommandOwner::App, 30920},
                      .text = "ids_menumosaic",
                      .menu = "image",
                      .order = 900,
                      .run =
                          [settings = std::make_shared<MosaicSettings>()](const Target& target) {
                              CMosaicSheet(target.shell, MosaicSources(target.shell), *settings).exec();
                          },
                      .enabled = [](const Target& target) { return !MosaicSources(target.shell).empty(); },
                      .icon = "view-grid",
                      .editions = Editions::Microscope});
}
