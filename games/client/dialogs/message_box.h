// The client's modal message boxes. Dialogs use CTSDialog::ShowMessageBox, which also holds their poll timer.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "games/client/dialogs/message_style.h"
#include "outside/skin/dialog.h"

namespace games {

class CIFMessageBox : public skin::Dialog {
 public:
  virtual int Show(std::string_view text, MessageStyle style) = 0;
  virtual void SetInput(std::string_view) {}
  virtual std::string GetInput() const { return {}; }
  virtual void SetList(std::vector<std::string>) {}

  std::string LoadText(unsigned id) const override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  int Run();
  void OnCancel() override {}

 private:
  void CoverWaitingWindow();
};

enum class MessageBoxKind { kGeneral, kCardFailure };

class CIFMessageBoxSvrFactory {
 public:
  // The first call makes the box, which later calls return again. It lives as long as the factory.
  CIFMessageBox& CreateObject(MessageBoxKind kind = MessageBoxKind::kGeneral);

 private:
  std::unique_ptr<CIFMessageBox> box_;
};

}  // namespace games
