#include "process/preview.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QGridLayout>
#include <QLabel>
#include <QSlider>

PreviewSession::PreviewSession(StillImage& image, Process process)
    : m_image(image), m_start(image.Image()), m_kept(m_start), m_process(std::move(process))
{
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { Guarded([this] { Show(); }); });
}

PreviewSession::~PreviewSession()
{
    if (!m_image.Image().SharesWith(m_kept)) m_image.Show(m_kept);
}

void PreviewSession::Refresh()
{
    if (!m_timer.isActive()) m_timer.start(0);
}

void PreviewSession::Show()
{
    PackedDib image = m_start;
    m_image.Show(m_process(image) ? image : m_start);
}

bool PreviewSession::Apply(const QString& label)
{
    m_timer.stop();
    m_image.Show(m_start);
    if (!m_image.Edit(label, m_process)) return false;
    m_kept = m_image.Image();
    return true;
}

namespace {
// A slider that moves with the box, one position for each step.
QSlider* SliderFor(QDoubleSpinBox* box)
{
    auto* slider = new QSlider(Qt::Horizontal);
    const double min = box->minimum(), step = box->singleStep();
    slider->setRange(0, int(std::lround((box->maximum() - min) / step)));
    slider->setPageStep(std::max(1, slider->maximum() / 10));
    const auto follow = [=](double value) {
        const QSignalBlocker quiet(slider); // a typed value between two steps stays as it is
        slider->setValue(int(std::lround((value - min) / step)));
    };
    follow(box->value());
    QObject::connect(box, &QDoubleSpinBox::valueChanged, slider, follow);
    QObject::connect(slider, &QSlider::valueChanged, box, [=](int steps) { box->setValue(min + steps * step); });
    return slider;
}

// Into the lower right corner of the window, so that the picture can be seen.
void MoveAside(QDialog& dialog)
{
    if (!dialog.parentWidget()) return;
    const QRect window = dialog.parentWidget()->window()->geometry();
    const int margin = 2 * dialog.fontMetrics().height();
    dialog.adjustSize();
    dialog.move(window.bottomRight() - QPoint(dialog.width() + margin, dialog.height() + 2 * margin));
}
} // namespace

bool EditWithPreview(QWidget* parent, const char* name, const QString& title, const QList<NumberField>& fields,
                     PreviewSession& preview)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(title);
    auto* grid = new QGridLayout(&dialog);
    for (int row = 0; const NumberField& field : fields) {
        auto* box = new QDoubleSpinBox;
        box->setDecimals(field.decimals);
        box->setRange(field.min, field.max);
        box->setSingleStep(field.step);
        box->setValue(*field.value);
        *field.value = box->value(); // rounded and in its range, as it is shown
        QObject::connect(box, &QDoubleSpinBox::valueChanged, &dialog, [&preview, target = field.value](double value) {
            *target = value;
            preview.Refresh();
        });
        auto* label = new QLabel(field.label);
        label->setBuddy(box);
        QSlider* slider = SliderFor(box);
        slider->setMinimumWidth(dialog.fontMetrics().averageCharWidth() * 40);
        grid->addWidget(label, row, 0);
        grid->addWidget(slider, row, 1);
        grid->addWidget(box, row++, 2);
    }
    grid->addWidget(MakeOkCancel(&dialog), fields.size(), 0, 1, 3);
    glossan_dialog(&dialog, name);
    MoveAside(dialog);
    preview.Refresh();
    return dialog.exec() == QDialog::Accepted;
}
