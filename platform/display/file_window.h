// Chooses a file or a folder.
#pragma once

#include <QFileDialog>

#include "platform/dialogs/common_dialogs.h"

class QLineEdit;

// Asks over the dialog whether the file may be replaced, and calls `replace` if so.
void AskToReplace(QWidget& dialog, const QString& path, std::function<void()> replace);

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
  void Choose(const QString& path);

  FileDialogState state_;
  DialogReport<FileDialogState> report_;
  QLineEdit* name_;
  QString chosen_;
};
