// A telnet session: it connects the protocol engine with its socket and its view.
#pragma once

#include <optional>
#include <string>

#include "duvariv/tools/terminal/telnet_protocol.h"
#include "duvariv/tools/windows/tool_doc.h"

namespace duvariv {

class TelnetView;

class IdTelnet : public ToolDoc {
 public:
  IdTelnet();
  ~IdTelnet() override;
  Tool tool() const override { return Tool::kTelnet; }
  void StartWithHost(const std::string& host) override;

  TelnetProtocol& protocol() { return protocol_; }
  // Call it after using the protocol: it sends what waits, and brings the title and the view up to date.
  void Update();
  void Type(std::string_view keys);

  const MessageMap& Messages() override;

 private:
  void OnSessionReady() override;
  void OnSessionFailed() override;
  void OnSessionClosed() override;
  void OnReadable();
  std::optional<EmulationSetting> Ask(TelnetProtocol::Question question);
  std::string TitleSuffix() const;

  void OnSend(UINT command);
  void OnUpdateSend(CCmdUI& ui) { ui.Enable(IsActive() && view_); }
  void OnReview(UINT command);
  void OnUpdateReview(CCmdUI& ui);
  void OnOptions();
  void OnDefaults();
  void OnKeyboard();

  std::string host_;
  TelnetProtocol protocol_;
  TelnetView* view_ = nullptr;  // once connected
  bool has_ended_ = false;
  Lifetime lifetime_;
};

}  // namespace duvariv
