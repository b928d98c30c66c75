// Chooses a file or a folder.
#pragma once

#include <QFileDialog>

#include "platform/dialogs/common_dialogs.h"

class QLineEdit;

class FileWindow : public QFileDialog {
 public:
  FileWindow(const FileDialogState& state, DialogReport<FileDialogState> report);

  FileDialogState State() const;
  void Update(const FileDialogState& state);

 protected:
  void accept() override;

 private:
  void ShowOnly(const QString& patterns);
  void Say(const QString& text);
  void AskToReplace(const QString& path);
  void Choose(const QString& path);

  FileDialogState state_;
  DialogReport<FileDialogState> report_;
  QLineEdit* name_;
  QString chosen_;
};
