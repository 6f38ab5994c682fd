#include "view/frames/scopeframe.h"

#include "view/frames/status.h"
#include "view/gridlayer.h"
#include "view/ruler.h"
#include "view/save/save.h"
#include "view/selectionlayer.h"
#include "view/settings.h"
#include "view/stillimage.h"

#include <QGridLayout>

CScopeFrame::CScopeFrame(WindowKind kind, Shell& shell, CScopeView* view, QWidget* parent)
    : ChildWindow(kind, parent), m_shell(shell), m_view(view), m_corner(new CRulerCorner(*view, shell.GetRulerUnit())),
      m_horizontal(new CScopeRuler(Qt::Horizontal, view, shell.GetRulerUnit())),
      m_vertical(new CScopeRuler(Qt::Vertical, view, shell.GetRulerUnit()))
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setSpacing(0);
    grid->addWidget(m_corner, 0, 0);
    grid->addWidget(m_horizontal, 0, 1);
    grid->addWidget(m_vertical, 1, 0);
    grid->addWidget(view, 1, 1);
    ShowRulers(shell.GetServices().profile.Get(ViewSettings::kRulersShown));
    setFocusProxy(view);

    view->AddLayer<GridLayer>(*view, shell.GetServices().profile, shell.GetRulerUnit());
    view->AddLayer<SelectionLayer>(*view);

    connect(&view->Source(), &ImageSource::Changed, this, [this](SourceChange change) {
        if (change != SourceChange::Pixels) UpdateTitle();
    });
    for (auto signal : {&CScopeView::ViewChanged, &CScopeView::SelectionChanged, &CScopeView::ModeChanged})
        connect(view, signal, this, &ChildWindow::StateChanged);
    connect(view, &CScopeView::PointerMoved, this, [this](std::optional<QPointF> image) {
        if (m_shell.GetFrontView().Get() != m_view) return; // it opens behind
        m_shell.SetStatusText(StatusIds::Pixel, image ? FormatPixelReadout(*m_view, *image) : QString());
    });
    UpdateTitle();
}

void CScopeFrame::UpdateTitle()
{
    if (const StillImage* still = m_view->Still()) {
        // "[*]" is where Qt puts the mark of unsaved changes; in a name it would have to stand twice.
        setWindowTitle(still->Title().replace(QLatin1String("[*]"), QLatin1String("[*][*]")) + QLatin1String("[*]"));
        setWindowModified(NeedsSaving());
    }
    emit TitleChanged();
    emit StateChanged();
}

QString CScopeFrame::Path() const
{
    return m_view->Still() ? m_view->Still()->Path() : QString();
}

bool CScopeFrame::NeedsSaving() const
{
    return m_view->Still() && m_view->Kind() != ViewKind::Ser && m_view->Still()->IsModified();
}

bool CScopeFrame::CanClose()
{
    return m_view->MayClose() && ConfirmClose(m_shell, {m_view});
}

void CScopeFrame::OnActivated(bool active)
{
    m_view->SetActive(active);
    m_shell.GetFrontView().Set(active ? m_view : nullptr);
    if (!active) m_shell.SetStatusText(StatusIds::Pixel, {});
}

void CScopeFrame::ShowRulers(bool shown)
{
    for (QWidget* widget : {m_corner, static_cast<QWidget*>(m_horizontal), static_cast<QWidget*>(m_vertical)})
        widget->setVisible(shown);
}

bool CScopeFrame::RulersShown() const
{
    return !m_horizontal->isHidden();
}

void CScopeFrame::AddBelow(QWidget* widget)
{
    auto* grid = static_cast<QGridLayout*>(layout());
    grid->addWidget(widget, grid->rowCount(), 0, 1, 2);
}

CImageFrame::CImageFrame(Shell& shell, NewImage image, QWidget* parent)
    : CScopeFrame(WindowKind::Image, shell, new CScopeView(ViewKind::Still, std::make_unique<StillImage>()), parent)
{
    LoadImageIntoView(*View(), std::move(image));
}

void LoadImageIntoView(CScopeView& view, NewImage image)
{
    StillImage& still = *view.Still();
    still.Load(std::move(image.image), std::move(image.info));
    still.SetCalibrationScale(image.scale);
    if (image.path.isEmpty())
        still.SetTitle(image.title);
    else
        still.SetPath(image.path);
    if (image.unsaved)
        still.MarkUnsaved();
    else
        still.MarkSaved();
    if (image.zoom) view.OpenAt(*image.zoom, image.centre.value_or(QRectF(QPointF(), still.Size()).center()));
}
