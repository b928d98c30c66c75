// Chooses a font.
#pragma once

#include <QFontDialog>

#include "platform/dialogs/common_dialogs.h"

class FontWindow : public QFontDialog {
 public:
  FontWindow(const FontDialogState& state, const DialogReport<FontDialogState>&);

  FontDialogState State() const;
  void Update(const FontDialogState&) {}

 private:
  FontDialogState state_;
  QString shown_face_;  // what stands in for the face at the start
};
