#include "view/save/savedlg.h"

#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/imagelist.h"
#include "view/save/browsedfolder.h"
#include "view/save/rawheaderedit.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QSlider>
#include <QStyle>

namespace {

constexpr TextSetting kLastFolder{"SaveOptions", "Folder"};
constexpr IntSetting kLastFormat{.section = "SaveOptions",
                                 .name = "Format",
                                 .defaultValue = ImageFormat::Tiff,
                                 .astronomyDefault = ImageFormat::Png};

constexpr IntSetting kLastRawFormat{
    .section = "SaveOptions", .name = "RawFormat", .defaultValue = ImageFormat::Dng, .astronomyDefault = kFitsFileType};

const IntSetting& LastFormat(bool raw)
{
    return raw ? kLastRawFormat : kLastFormat;
}

QString FilterOf(const FormatInfo& format)
{
    QStringList extensions = OpenableExtensions(true);
    extensions.removeIf([&](const QString& extension) { return GetFileTypeCode(extension, true) != format.id; });
    if (extensions.isEmpty()) extensions << QLatin1String(format.extension); // only written
    return FileFilter(QString::fromUtf8(format.description), extensions);
}

QStringList StartFolders(const Profile& profile, const QString& path)
{
    const QString own = QFileInfo(path).isAbsolute() ? QFileInfo(path).path() : QString();
    return {own, profile.Get(kLastFolder), profile.Get(kBrowsedFolder), PicturesFolder()};
}

// Whether the picture of a view may get this path.
bool MayReplace(Shell& shell, const CScopeView& view, const QString& path)
{
    const auto check = [&] {
        if (IsNameTooLong(QFileInfo(path).fileName())) throw Failure("ids_nametolong");
        CheckNotShown(shell, path, shell.WindowOf(&view));
    };
    return Guarded(check) && MayReplaceFile(shell.Window(), path);
}

// That of the proposed name, else the one that was used last.
const FormatInfo* SelectInitialFileType(const Services& services, const QString& proposed, bool raw)
{
    const FormatInfo* format = WritableFormatOf(proposed, services.Astronomy(), raw);
    if (!format) format = GetFormatInfo(services.profile.Get(LastFormat(raw)));
    const QList<const FormatInfo*> formats = WritableFormats(services.Astronomy(), raw);
    return formats.contains(format) ? format : formats.first();
}

// What its file holds beyond an image.
QString ReplacingLoses(const StillImage& image)
{
    constexpr std::pair<bool ReadLosses::*, const char*> kTexts[] = {
        {&ReadLosses::morePages, "ids_losespages"},  {&ReadLosses::moreChannels, "ids_loseschannels"},
        {&ReadLosses::scaled, "ids_losesvalues"},    {&ReadLosses::clipped, "ids_losesvalues"},
        {&ReadLosses::converted, "ids_losespixels"}, {&ReadLosses::metadata, "ids_losesmetadata"}};
    QStringList texts;
    for (const auto& [loss, key] : kTexts)
        if (image.Info().losses.*loss) texts << glossan_string(key);
    if (image.IsFileDeeper()) texts << glossan_string("ids_losesdepth");
    texts.removeDuplicates();
    return texts.join(QLatin1String(", "));
}

// Why the image gets a new name, where it could have its old one.
QString TitleFor(const StillImage* image, bool astronomy)
{
    const bool couldReplace = image && image->FileHoldsMore() && WritableFormatOf(image->Path(), astronomy);
    return couldReplace ? glossan_string("ids_replacingloses", {ReplacingLoses(*image)}) : glossan_string("ids_saveas");
}

// The file dialog. Its type and the extension of the name go together: a new type changes the extension, and an
// extension that the user types decides the type.
QString AskPath(Shell& shell, const CScopeView& view, const QString& proposed, bool raw)
{
    const Profile& profile = shell.GetServices().profile;
    const bool astronomy = shell.GetServices().Astronomy();
    const QList<const FormatInfo*> formats = WritableFormats(astronomy, raw);
    const FormatInfo* format = SelectInitialFileType(shell.GetServices(), proposed, raw);

    QFileDialog dialog =
        MakeFileDialog(shell.Window(), TitleFor(view.Still(), astronomy), StartFolders(profile, proposed));
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    QStringList filters;
    for (const FormatInfo* row : formats)
        filters << FilterOf(*row);
    dialog.setNameFilters(filters);
    dialog.selectNameFilter(FilterOf(*format));
    dialog.selectFile(WithExtensionOf(QFileInfo(proposed).fileName(), *format, astronomy));
    LetNameFollowType(dialog, [&](const QString& type) {
        format = formats.value(filters.indexOf(type), format);
        return WithExtensionOf(ChosenPath(dialog), *format, astronomy);
    });
    return ChooseSavePath(dialog, [&] {
        const QString chosen = ChosenPath(dialog);
        const FormatInfo* typed = WritableFormatOf(chosen, astronomy, raw);
        const QString path = typed ? chosen : WithExtensionOf(chosen, *format, astronomy);
        if (typed) format = typed;
        dialog.selectNameFilter(FilterOf(*format)); // for when it comes back
        return MayReplace(shell, view, path) ? path : QString();
    });
}

enum class Ask { Always, AboutLosses };

std::optional<SavePlace> AskOptions(Shell& shell, const CScopeView& view, const PackedDib& image, const ImageInfo& info,
                                    const QString& named, Ask ask)
{
    const QString path = WithExtensionFor(named, image);
    if (path != named && !MayReplace(shell, view, path)) return std::nullopt;
    Profile& profile = shell.GetServices().profile;
    const bool astronomy = shell.GetServices().Astronomy();
    const FormatInfo& format = *WritableFormatOf(path, astronomy, info.capture.raw);
    FormatChoices choices = ChoicesFor(format.id, image);
    choices.zeroPadding &= info.storedBits == 0;
    const SaveOptions options = LoadSaveOptions(profile, format.id);
    const QStringList losses = LossesOf(format.id, image, info);
    if (losses.isEmpty() && (ask == Ask::AboutLosses || !choices.Any())) return SavePlace{path, options};

    CSaveDlg dialog(shell.Window(), format, choices, options, losses);
    int answer = dialog.exec();
    for (; answer == CSaveDlg::SaveInBetterFormat; answer = dialog.exec()) {
        const QString better = WithExtensionOf(path, *Quandril_GetFmtInfo(kCompleteFormat), astronomy);
        if (MayReplace(shell, view, better)) return SavePlace{better, LoadSaveOptions(profile, kCompleteFormat)};
    }
    if (answer != CSaveDlg::Save) return std::nullopt;
    if (dialog.KeepsOptions()) StoreSaveOptions(profile, format.id, dialog.Options());
    return SavePlace{path, dialog.Options()};
}

} // namespace

std::optional<SavePlace> ShowSaveImageDialog(Shell& shell, const CScopeView& view, const PackedDib& image,
                                             const ImageInfo& info, const QString& path)
{
    const bool raw = info.capture.raw;
    const QString chosen = AskPath(shell, view, path, raw);
    if (chosen.isEmpty()) return std::nullopt;
    const auto place = AskOptions(shell, view, image, info, chosen, Ask::Always);
    if (place) {
        Profile& profile = shell.GetServices().profile;
        profile.Set(kLastFolder, QFileInfo(place->path).path());
        profile.Set(LastFormat(raw), WritableFormatOf(place->path, shell.GetServices().Astronomy(), raw)->id);
    }
    return place;
}

std::optional<SavePlace> ConfirmSavePlace(Shell& shell, const CScopeView& view, const PackedDib& image,
                                          const ImageInfo& info, const QString& path)
{
    return AskOptions(shell, view, image, info, path, Ask::AboutLosses);
}

CSaveDlg::CSaveDlg(QWidget* parent, const FormatInfo& format, const FormatChoices& choices, const SaveOptions& options,
                   const QStringList& losses)
    : QDialog(parent), m_choices(choices), m_options(options)
{
    setWindowTitle(glossan_string("ids_saveformat", {QString::fromUtf8(format.description)}));
    auto* rows = new QVBoxLayout(this);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    if (!losses.isEmpty()) AddWarning(*rows, losses.join(QLatin1Char('\n')));
    auto* form = new QFormLayout;
    AddChoices(*form);
    rows->addLayout(form);

    QDialogButtonBox* buttons = MakeOkCancel(this, QDialogButtonBox::Save);
    rows->addWidget(buttons);
    if (!losses.isEmpty()) {
        const QString better = QString::fromUtf8(Quandril_GetFmtInfo(kCompleteFormat)->description);
        auto* instead = buttons->addButton(glossan_string("ids_saveinstead", {better}), QDialogButtonBox::ActionRole);
        connect(instead, &QPushButton::clicked, this, [this] { done(SaveInBetterFormat); });
        instead->setFocus();
    }
    glossan_dialog(this, "IDD_SAVE");
}

void CSaveDlg::AddWarning(QVBoxLayout& rows, const QString& warning)
{
    auto* icon = new QLabel;
    icon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(fontMetrics().height() * 2));
    auto* text = new QLabel(warning);
    text->setWordWrap(true);
    text->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    auto* row = new QHBoxLayout;
    row->addWidget(icon, 0, Qt::AlignTop);
    row->addWidget(text, 1);
    rows.addLayout(row);
}

void CSaveDlg::AddChoices(QFormLayout& form)
{
    if (m_choices.lossless) {
        m_lossless = new QCheckBox(QStringLiteral("&Lossless"));
        m_lossless->setChecked(m_options.lossless);
        form.addRow(m_lossless);
    }
    if (m_choices.quality) AddQuality(form);
    if (m_choices.compression)
        AddCompression(form, {QStringLiteral("LZW"), QStringLiteral("Deflate")}, int(m_options.tiff));
    if (m_choices.fitsCompression)
        AddCompression(form, {QStringLiteral("GZIP"), QStringLiteral("RICE"), QStringLiteral("HCOMPRESS")},
                       int(m_options.fits));
    if (m_choices.rawLayout) {
        m_byteOrder = new QComboBox;
        m_byteOrder->addItems({glossan_string("ids_littleend"), glossan_string("ids_bigend")});
        m_byteOrder->setCurrentIndex(m_options.bigEndian);
        form.addRow(QStringLiteral("&Byte Order:"), m_byteOrder);
    }
    if (!ChoicesOf(m_choices.format).zeroPadding) return;
    m_zeroPadding = new QComboBox;
    m_zeroPadding->addItems({glossan_string("ids_hord"), glossan_string("ids_lord")});
    m_zeroPadding->setCurrentIndex(m_options.zeroPadding);
    m_zeroPadding->setEnabled(m_choices.zeroPadding);
    form.addRow(QStringLiteral("&Zero Padding:"), m_zeroPadding);
    if (m_choices.rawLayout) {
        m_rawHeader = new CRawHeaderEdit(m_options.rawHeader);
        form.addRow(QStringLiteral("&File Header:"), m_rawHeader);
    }
    AddDefaults(form);
}

void CSaveDlg::AddDefaults(QFormLayout& form)
{
    auto* row = new QHBoxLayout;
    form.addRow(row);
    m_asDefaults = new QCheckBox(QStringLiteral("Save these settings &as defaults"));
    m_asDefaults->setObjectName(QStringLiteral("asDefaults"));
    row->addWidget(m_asDefaults, 1);
    AddButton(*row, "defaults", QStringLiteral("D&efaults"), [this] {
        if (m_compression) m_compression->setCurrentIndex(0);
        if (m_choices.zeroPadding) m_zeroPadding->setCurrentIndex(1);
        if (m_byteOrder) m_byteOrder->setCurrentIndex(0);
    });
}

bool CSaveDlg::KeepsOptions() const
{
    return !m_asDefaults || m_asDefaults->isChecked();
}

// A slider and a number that go together.
void CSaveDlg::AddQuality(QFormLayout& form)
{
    m_quality = new CNumEdit(1, 100);
    m_quality->SetValue(m_options.quality);
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setMinimumWidth(fontMetrics().averageCharWidth() * 30);
    CoupleSlider(m_quality, slider);

    auto* row = new QWidget;
    row->setFocusProxy(m_quality);
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(slider);
    layout->addWidget(m_quality);
    form.addRow(QStringLiteral("&Quality:"), row);
    if (!m_lossless) return;
    row->setDisabled(m_options.lossless);
    connect(m_lossless, &QCheckBox::toggled, row, &QWidget::setDisabled);
}

void CSaveDlg::AddCompression(QFormLayout& form, const QStringList& names, int chosen)
{
    m_compression = new QComboBox;
    m_compression->addItem(glossan_string("ids_none"));
    m_compression->addItems(names);
    m_compression->setCurrentIndex(chosen);
    form.addRow(QStringLiteral("&Compression:"), m_compression);
}

SaveOptions CSaveDlg::Options() const
{
    SaveOptions options = m_options;
    if (m_quality) options.quality = m_quality->GetInt();
    if (m_lossless) options.lossless = m_lossless->isChecked();
    if (m_choices.compression) options.tiff = TiffCompression(m_compression->currentIndex());
    if (m_choices.fitsCompression) options.fits = FitsCompression(m_compression->currentIndex());
    if (m_zeroPadding) options.zeroPadding = m_zeroPadding->currentIndex() == 1;
    if (m_byteOrder) options.bigEndian = m_byteOrder->currentIndex() == 1;
    if (m_rawHeader) options.rawHeader = m_rawHeader->Header();
    return options;
}

std::optional<QList<CScopeView*>> ChooseWhatToSave(QWidget* parent, const QList<CScopeView*>& unsaved)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(glossan_string("ids_unsaved"));
    auto* rows = new QVBoxLayout(&dialog);
    rows->addWidget(new QLabel(glossan_string("ids_savewhich")));
    auto* list = new ImageList(unsaved);
    for (int row = 0; row < list->count(); ++row)
        list->Check(row);
    rows->addWidget(list);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Save | QDialogButtonBox::Discard | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Discard)->setText(QStringLiteral("&Don't Save"));
    QPushButton* save = buttons->button(QDialogButtonBox::Save);
    QObject::connect(save, &QPushButton::clicked, &dialog, &QDialog::accept);
    QObject::connect(buttons->button(QDialogButtonBox::Cancel), &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(buttons->button(QDialogButtonBox::Discard), &QPushButton::clicked, &dialog, [&] {
        for (int row = 0; row < list->count(); ++row)
            list->Check(row, false);
        dialog.accept();
    });
    QObject::connect(list, &QListWidget::itemChanged, save, [=] { save->setDisabled(list->Checked().isEmpty()); });
    rows->addWidget(buttons);
    glossan_dialog(&dialog, "IDD_UNSAVED");
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    return list->Checked();
}
