#include "process/analysis/profiledlg.h"

#include "base/answer.h"
#include "files/formats/naming.h"
#include "image/pixels.h"
#include "measure/panes/exportcommands.h"
#include "measure/panes/measurelayer.h"
#include "platform/glossan/glossan.h"
#include "platform/quandril/quandril.h"
#include "process/analysis/profiletext.h"
#include "view/clipboard.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "view/videoview.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogplace.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/icons.h"
#include "widgets/messages.h"
#include "widgets/toolkeys.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kStatistics{"pddll/Profile", "Stat", true};

std::optional<ProfileLine> SelectedLine(const CScopeView& view)
{
    MeasureLayer* layer = view.FindLayer<MeasureLayer>();
    const ShapeInfo shape = layer ? layer->Document().GetSelectedShape() : ShapeInfo();
    const QPolygon points(QList<QPoint>(shape.points.begin(), shape.points.end()));
    switch (shape.shapeKind) {
    case ShapeKind::Line:
    case ShapeKind::LineMulti:
    case ShapeKind::Curve1:
    case ShapeKind::Curve2:
        return ProfileLine{points};
    case ShapeKind::Polygon:
    case ShapeKind::Polygon2:
        return ProfileLine{points, true};
    default:
        return std::nullopt;
    }
}

// No samples when the line lies outside the image.
GraphData SampleProfileLine(const CScopeView& view, const ProfileLine& line)
{
    CaptureInfo capture;
    const PackedDib image = view.Source().Copy(&capture);
    if (!image) return {};
    return {SampleAlong(image, line), ColorMax(image), view.Kind() == ViewKind::Live ? capture.timestamp : 0};
}

// Which columns of a colour profile are to be written.
class CChannelDlg : public QDialog {
public:
    CChannelDlg(QWidget* parent, ProfileColumns& columns) : QDialog(parent)
    {
        setWindowTitle(u"Select Color"_s);
        auto* layout = new QVBoxLayout(this);
        QDialogButtonBox* buttons = MakeOkCancel(this);
        for (const auto& row : {std::pair(u"Red"_s, &columns.red),
                                {u"Green"_s, &columns.green},
                                {u"Blue"_s, &columns.blue},
                                {u"Brightness"_s, &columns.brightness}}) {
            auto* box = new QCheckBox(row.first);
            box->setObjectName(row.first.toLower());
            box->setChecked(*row.second);
            layout->addWidget(box);
            connect(box, &QCheckBox::toggled, this, [buttons, &columns, chosen = row.second](bool on) {
                *chosen = on;
                buttons->button(QDialogButtonBox::Ok)
                    ->setEnabled(columns.red || columns.green || columns.blue || columns.brightness);
            });
        }
        layout->addWidget(buttons);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        glossan_dialog(this, "IDD_CHANNEL");
    }
};

FileType TextFile()
{
    return {glossan_dlgtext("IDD_PROFILE", u"Text Files"_s), u"txt"_s};
}

QString AskPicturePath(QWidget* parent, const QString& proposed)
{
    QFileDialog dialog = MakeFileDialog(parent, QFileDialog::tr("Save As"), {proposed});
    dialog.setNameFilters({FileFilter(glossan_dlgtext("IDD_PROFILE", u"PNG Files"_s), {u"png"_s}),
                           FileFilter(glossan_dlgtext("IDD_PROFILE", u"Bitmap Files"_s), {u"bmp"_s}), AllFiles()});
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(u"png"_s);
    LetNameFollowType(dialog);
    return ChooseSavePath(dialog);
}

} // namespace

CProfileDlg::CProfileDlg(Shell& shell)
    : QDialog(shell.Window()), m_shell(shell), m_graph(new CGraphBase(shell.GetServices().profile.Get(kStatistics)))
{
    setWindowTitle(u"Line Profile"_s);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(MakeToolBar());
    layout->addWidget(m_graph, 1);
    LetKeysReachTools(*this);
    glossan_dialog(this, "IDD_PROFILE");
    connect(m_graph, &CZoomPlot::Changed, this, &CProfileDlg::UpdateToolbarState);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, [this](CScopeView* view) {
        if (view && view != m_view) SetProfileDlgView(view);
    });
    UpdateToolbarState();
}

QToolBar* CProfileDlg::MakeToolBar()
{
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    const auto add = [&](const char* icon, const char* text, void (CProfileDlg::*run)()) {
        QAction* action = bar->addAction(ProgramIcon(icon), glossan_string(text), this, [=, this] {
            Guarded([&] { (this->*run)(); });
            UpdateToolbarState();
        });
        action->setObjectName(QLatin1String(text));
        return action;
    };
    m_graph->AddResetButton(*bar);
    bar->addSeparator();
    m_graph->AddZoomButtons(*bar);
    bar->addSeparator();
    add("edit-copy", "ids_copy", &CProfileDlg::CopyPicture);
    add("camera-photo", "ids_capture", &CProfileDlg::OpenPicture);
    add("document-save-as", "ids_saveas", &CProfileDlg::SavePicture);
    bar->addSeparator();
    m_excel = add("application-vnd.ms-excel", "ids_exportexcel", &CProfileDlg::ExportToExcel);
    m_export = add("document-export", "ids_export", &CProfileDlg::ExportText);
    m_record = add("media-record", "ids_mexport", &CProfileDlg::ToggleRecording);
    m_record->setCheckable(true);
    bar->addSeparator();
    add("color-fill", "ids_background", &CProfileDlg::ChooseBackground);
    bar->addSeparator();
    m_statistics = add("view-statistics", "ids_stat", &CProfileDlg::ToggleStatistics);
    m_statistics->setCheckable(true);
    return bar;
}

void CProfileDlg::SetProfileDlgView(CScopeView* view)
{
    if (!isVisible()) return;
    DetachProfileDlgView();
    m_view = view;
    m_viewChanges << connect(&view->Source(), &ImageSource::Closed, this, [this] {
        DetachProfileDlgView();
        UpdateToolbarState();
    });
    m_viewChanges << connect(&view->Source(), &ImageSource::Changed, this, [this](SourceChange change) {
        if (change == SourceChange::Pixels || change == SourceChange::Size) UpdateProfile();
    });
    if (MeasureLayer* layer = view->FindLayer<MeasureLayer>())
        m_viewChanges << connect(&layer->Document(), &CMeasureDoc::Changed, this, [this] {
            if (m_view && SelectedLine(*m_view) != m_line) UpdateProfile(); // or a recording would repeat itself
        });
    UpdateProfile();
    UpdateToolbarState();
}

void CProfileDlg::DetachProfileDlgView()
{
    for (const QMetaObject::Connection& connection : std::exchange(m_viewChanges, {}))
        disconnect(connection);
    m_view = nullptr;
}

void CProfileDlg::reject()
{
    m_tipPending = true;
    DetachProfileDlgView();
    StopRecording();
    QDialog::reject();
}

// Without a line, the graph keeps the last profile.
void CProfileDlg::UpdateProfile()
{
    if (!m_view) return;
    Guarded([this] {
        m_line = SelectedLine(*m_view);
        if (!m_line) {
            if (std::exchange(m_tipPending, false))
                QMetaObject::invokeMethod(
                    this, [this] { ShowMessage(this, glossan_string("ids_lptips")); }, Qt::QueuedConnection);
            return;
        }
        m_graph->SetData(SampleProfileLine(*m_view, *m_line));
        m_sampledView = m_view;
        UpdateToolbarState();
        if (m_graph->HasData()) m_tipPending = false;
        AppendRecord();
    });
}

bool CProfileDlg::IsMoving() const
{
    return m_view && IsVideo(*m_view);
}

void CProfileDlg::UpdateToolbarState()
{
    const bool recordsThis = m_recordFile && m_view && m_recordView == m_view;
    m_excel->setEnabled(m_graph->HasData());
    m_export->setEnabled(m_graph->HasData());
    m_record->setEnabled(m_recordFile ? recordsThis : m_graph->HasData() && IsMoving() && m_sampledView == m_view);
    m_record->setChecked(recordsThis);
    m_statistics->setChecked(m_graph->GetShowStatistics());
}

void CProfileDlg::CopyPicture()
{
    CopyToClipboard({.image = m_graph->CreateImage()});
}

void CProfileDlg::OpenPicture()
{
    m_shell.OpenImageWindow({.image = m_graph->CreateImage()});
}

QString CProfileDlg::PathBesideImage(const QString& extension)
{
    return ExportPath(m_sampledView ? m_shell.WindowOf(m_sampledView) : nullptr, extension);
}

QString CProfileDlg::AskPath(const FileType& type)
{
    return AskSavePath(this, type, PathBesideImage(type.extension));
}

void CProfileDlg::SavePicture()
{
    const PackedDib picture = m_graph->CreateImage();
    const QString beside = PathBesideImage(u"png"_s); // which may be the image itself
    const QString proposed = AnswerOr(QString(), [=] { return beside.isEmpty() ? beside : FreePath(beside); });
    const QString path = AskPicturePath(this, proposed);
    if (path.isEmpty()) return;
    CheckNotShown(m_shell, path);
    WorkOnFile(this, path, [=] { Quandril_Save(path, picture, {}, {}); });
}

// The exports take the profile before they ask: a moving picture goes on meanwhile.
void CProfileDlg::ExportToExcel()
{
    const GraphData profile = m_graph->GetData();
    if (const QString path = AskPath(ExcelFile()); !path.isEmpty()) SaveAndOpen(this, path, ProfileAsSheet(profile));
}

void CProfileDlg::ExportText()
{
    const GraphData profile = m_graph->GetData();
    ProfileColumns columns;
    if (!IsGrayProfile(profile.samples) && CChannelDlg(this, columns).exec() != Accepted) return;
    if (const QString path = AskPath(TextFile()); !path.isEmpty())
        SaveChosenFile(this, path, ProfileAsText(profile, columns));
}

void CProfileDlg::ToggleRecording()
{
    if (m_recordFile) return StopRecording();
    const QString path = AskPath(TextFile());
    if (path.isEmpty() || !IsMoving()) return; // the camera may have gone meanwhile
    const auto file = std::make_shared<QFile>(path);
    const auto open = [file] {
        return file->open(QIODevice::WriteOnly | QIODevice::Unbuffered) ? QString() : file->errorString();
    };
    const QString reason = AnswerOr(NoAnswer(), open);
    if (!reason.isEmpty()) throw Failure("ids_profilerecord", {path}, reason);
    m_recordFile = file;
    m_recordView = m_view;
    m_recordViewGone = connect(&m_view->Source(), &ImageSource::Closed, this, &CProfileDlg::StopRecording);
    AppendRecord();
}

// A drive that no longer answers ends the recording, and keeps the file.
void CProfileDlg::AppendRecord()
{
    if (!m_recordFile || m_recordView != m_view || !m_graph->HasData()) return;
    const QByteArray record = ProfileAsRecord(m_graph->GetData(), QDateTime::currentDateTime());
    const auto write = [file = m_recordFile, record] {
        return file->write(record) == record.size() ? QString() : file->errorString();
    };
    const QString reason = AnswerOr(NoAnswer(), write);
    if (reason.isEmpty()) return;
    const Failure failure("ids_profilerecord", {m_recordFile->fileName()}, reason);
    m_recordFile.reset();
    StopRecording();
    throw failure;
}

void CProfileDlg::StopRecording()
{
    disconnect(m_recordViewGone);
    if (const auto file = std::exchange(m_recordFile, nullptr))
        AnswerOr(false, [file] {
            file->close();
            return true;
        });
    m_recordView = nullptr;
    UpdateToolbarState();
}

void CProfileDlg::ChooseBackground()
{
    if (const QColor color = AskColor(m_graph->GetBkColor(), this); color.isValid()) m_graph->SetBkColor(color);
}

void CProfileDlg::ToggleStatistics()
{
    m_graph->SetShowStatistics(!m_graph->GetShowStatistics());
    m_shell.GetServices().profile.Set(kStatistics, m_graph->GetShowStatistics());
}

void ShowProfileDialog(Shell& shell, CScopeView* view)
{
    auto* dialog = shell.Window()->findChild<CProfileDlg*>();
    if (!dialog) {
        dialog = new CProfileDlg(shell);
        MoveToCorner(*dialog);
    }
    dialog->setWindowState(dialog->windowState() & ~Qt::WindowMinimized);
    dialog->show();
    dialog->raise();
    dialog->SetProfileDlgView(view);
}
