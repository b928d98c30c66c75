// Chooses a colour, or those of several things in one go: a list above the colours names them.
#pragma once

#include <QColorDialog>
#include <QDialog>

#include "platform/dialogs/common_dialogs.h"

class QComboBox;

class ColorWindow : public QDialog {
 public:
  ColorWindow(const ColorDialogState& state, const DialogReport<ColorDialogState>&);

  ColorDialogState State() const;
  void Update(const ColorDialogState&) {}

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;

  ColorDialogState state_;  // the entries as they were left
  QColorDialog* colors_;
  QComboBox* entries_ = nullptr;
};
