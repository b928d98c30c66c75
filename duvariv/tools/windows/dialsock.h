// The form that asks for a remote machine. It fills a tool's window until the session is ready.
#pragma once

#include <string>

#include "duvariv/namespace.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/lists/history_combo.h"
#include "uikit/views/xform_view.h"

namespace duvariv {

class ToolDoc;

class Dialsock : public XFormView {
 public:
  enum Form : unsigned { kPingForm = 1051, kTracerouteForm = 1052, kTelnetForm = 1054, kFingerForm = 1057 };

  // The settings keep the last nine hosts in that section.
  Dialsock(Form form, std::string history_section);

  // Fills the fields in, and presses the button.
  void GoTo(const std::string& host, const std::string& port);
  std::string port() const;
  void SetReady(bool is_ready);
  void AppendText(std::string_view text) { status_.AppendText(text); }

  const MessageMap& Messages() override;
  void OnInitialUpdate() override;

 private:
  ToolDoc& document() const;
  void Go();
  void Cancel();
  void OnSize();
  void OnSetFocus();
  void OnCopy();
  void OnPaste();
  void OnSelectAll();

  HistoryCombo host_;
  XEdit status_;
  bool is_ready_ = true;
};

}  // namespace duvariv
