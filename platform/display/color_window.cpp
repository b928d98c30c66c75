/*
 * Puts Qt's colour dialog as a plain widget into a window with its own buttons and, if there are
 * entries, a list above it. While the window is open, state_ holds the colours of the entries as
 * they were last left, and the widget holds the one being edited. State merges the two, both for
 * the caller and whenever another entry is chosen.
 */
#include "platform/display/color_window.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QVBoxLayout>

#include "platform/display/screen_text.h"

namespace {
QColor FromRef(COLORREF color) { return {GetRValue(color), GetGValue(color), GetBValue(color)}; }
COLORREF ToRef(const QColor& color) { return RGB(color.red(), color.green(), color.blue()); }
}  // namespace

ColorWindow::ColorWindow(const ColorDialogState& state, const DialogReport<ColorDialogState>&) : state_(state) {
  auto* column = new QVBoxLayout(this);
  // Custom colours belong to QColorDialog as a whole and not to one instance, so State reads them
  // back through a static call too.
  for (int i = 0; i < int(state.custom_colors.size()); i++)
    QColorDialog::setCustomColor(i, FromRef(state.custom_colors[i]));
  colors_ = new QColorDialog(this);
  // Without this flag the colours would open as a window of their own. A native dialog could not
  // be embedded, and its own buttons would double those below.
  colors_->setWindowFlags(Qt::Widget);
  colors_->setOptions(QColorDialog::NoButtons | QColorDialog::DontUseNativeDialog);
  colors_->installEventFilter(this);
  colors_->setCurrentColor(FromRef(state.color));
  if (!state.entries.empty()) {
    // An index out of range is moved to the nearest entry: 7 becomes 2 in a list of three. The
    // code below therefore uses state_.entry and not state.entry.
    state_.entry = std::clamp(state.entry, 0, int(state.entries.size()) - 1);
    entries_ = new QComboBox(this);
    for (const ColorDialogState::Entry& entry : state.entries) entries_->addItem(FromScreenText(entry.name));
    entries_->setCurrentIndex(state_.entry);
    colors_->setCurrentColor(FromRef(state_.entries[state_.entry].color));
    connect(entries_, &QComboBox::currentIndexChanged, [this](int next) {
      // State has to come first: it stores the current colour under state_.entry, which is still
      // the entry being left. With the new index already set, that colour would overwrite the
      // entry just chosen.
      state_ = State();
      state_.entry = next;
      colors_->setCurrentColor(FromRef(state_.entries[next].color));
    });
    column->addWidget(entries_);
  }
  column->addWidget(colors_);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  column->addWidget(buttons);
  column->setSizeConstraint(QLayout::SetFixedSize);
  if (entries_) entries_->setFocus();
}

// The colours are a dialog of their own, which would swallow Return and close only itself on Escape.
bool ColorWindow::eventFilter(QObject* watched, QEvent* event) {
  if (watched != colors_ || event->type() != QEvent::KeyPress) return QDialog::eventFilter(watched, event);
  const int key = static_cast<QKeyEvent*>(event)->key();
  // False lets all other keys through to the colour widget, so typing in its fields still works.
  if (key != Qt::Key_Escape && key != Qt::Key_Return && key != Qt::Key_Enter) return false;
  key == Qt::Key_Escape ? reject() : accept();
  return true;
}

ColorDialogState ColorWindow::State() const {
  ColorDialogState now = state_;
  now.color = ToRef(colors_->currentColor());
  // The colour on show belongs to the chosen entry and isn't in state_ yet, so it is added to the
  // copy here.
  if (!now.entries.empty()) now.entries[now.entry].color = now.color;
  for (int i = 0; i < int(now.custom_colors.size()); i++) now.custom_colors[i] = ToRef(QColorDialog::customColor(i));
  return now;
}
