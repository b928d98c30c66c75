// Chooses a printer and its paper, and for a job the pages and the number of copies.
#pragma once

#include <QDialog>

#include "platform/dialogs/common_dialogs.h"

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLineEdit;
class QRadioButton;
class QSpinBox;

class PrintWindow : public QDialog {
 public:
  PrintWindow(const PrintDialogState& state, const DialogReport<PrintDialogState>&);

  PrintDialogState State() const;
  void accept() override;
  void Update(const PrintDialogState&) {}

 private:
  void AddJob(class QFormLayout& form);

  const PrintDialogState state_;
  QComboBox *printer_, *paper_;
  QLineEdit* file_;
  QRadioButton* landscape_;
  // Only for a job.
  QRadioButton* some_pages_ = nullptr;
  QSpinBox *from_ = nullptr, *to_ = nullptr, *copies_ = nullptr;
  QCheckBox* collate_ = nullptr;
};
