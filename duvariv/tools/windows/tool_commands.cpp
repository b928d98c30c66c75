#include "duvariv/tools/windows/tool_commands.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/commands.h"
#include "duvariv/shell/documents/id_frame.h"
#include "duvariv/shell/frame/menus.h"
#include "duvariv/tools/windows/id_finger.h"
#include "duvariv/tools/windows/id_ping.h"
#include "duvariv/tools/windows/id_telnet.h"
#include "duvariv/tools/windows/id_traceroute.h"
#include "duvariv/tools/windows/strings.h"
#include "platform/base/resources.h"
#include "platform/frame/standard_commands.h"
#include "platform/frame/status_bar.h"

namespace duvariv {
namespace {

class TelnetFrame : public FlashFrame {
 public:
  TelnetFrame() {
    m_hMenuDefault = MakeTelnetMenuBar();
    m_pAccelTable = &TelnetKeys();
  }

  const MessageMap& Messages() override {
    static const MessageMap map{FlashFrame::Messages(), {OnCommand(ID_NEXT_PANE, &TelnetFrame::OnNextWindow)}};
    return map;
  }

  bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context) override {
    const unsigned panes[] = {0};
    if (!FlashFrame::OnCreateClient(window, context) || !status_.Create(m_hWnd)) return false;
    status_.SetIndicators(panes);
    return true;
  }

 private:
  void OnNextWindow() {
    const auto next = std::ranges::find(Frames(), this) + 1;
    CFrameWnd* frame = next == Frames().end() ? Frames().front() : *next;
    frame->ActivateFrame();
    SetForegroundWindow(*frame);
  }

  CStatusBar status_;
};

// A template's number is also that of its first title.
template <class Document, class Frame = FlashFrame>
Document* OpenNew(unsigned number, unsigned kind, Dialsock::Form form, const char* history) {
  static const CManyDocTemplate windows(
      number, {nullptr, [] { return new Frame; }, [=] { return new Dialsock(form, history); }});
  auto* document = new Document;
  document->Start(windows, LoadString(kind), "");
  document->SetTitle(LoadString(number));
  document->ShowFrame();
  return document;
}

template <class Document>
void OpenOnly(unsigned number, unsigned kind, Dialsock::Form form, const char* history) {
  const std::vector<Document*> open = IdDocument::All<Document>();
  if (!open.empty()) return open.front()->ShowFrame();
  OpenNew<Document>(number, kind, form, history);
}

IdTelnet* NewTelnet() {
  return OpenNew<IdTelnet, TelnetFrame>(text::kTelnetSession, text::kTelnet, Dialsock::kTelnetForm, "TELNET");
}

}  // namespace

void OpenTool(unsigned command) {
  if (command == command::kFinger)
    OpenNew<IdFinger>(text::kFingerSession, text::kFinger, Dialsock::kFingerForm, "FINGER");
  if (command == command::kTelnet) NewTelnet();
  if (command == command::kPing) OpenOnly<IdPing>(text::kPingSession, text::kPing, Dialsock::kPingForm, "PING");
  if (command == command::kTraceroute)
    OpenOnly<IdTraceroute>(text::kTracerouteSession, text::kTraceroute, Dialsock::kTracerouteForm, "TRACEROUTE");
}

std::optional<TelnetRequest> ParseTelnetRequest(std::string_view request) {
  constexpr std::string_view kVerb = "telnet";
  if (!StartsWithNoCase(request, kVerb)) return std::nullopt;
  request.remove_prefix(kVerb.size());
  const std::size_t start = request.find_first_not_of(":/ ");
  if (start == 0 || start == request.npos) return std::nullopt;
  request.remove_prefix(start);
  request = request.substr(0, request.find('/'));
  request.remove_prefix(request.rfind('@') + 1);
  const std::size_t end = request.find_first_of(": ");
  const std::string_view port = end == request.npos ? "" : Trim(request.substr(end + 1));
  if (request.empty() || end == 0) return std::nullopt;
  return TelnetRequest{std::string(request.substr(0, end)), std::string(port.empty() ? kVerb : port)};
}

void OpenTelnet(const TelnetRequest& request) {
  const IdTelnet& document = *NewTelnet();
  if (const CFrameWnd* frame = document.frame()) SetForegroundWindow(*frame);  // Another program asks for it.
  if (Dialsock* form = document.form()) form->GoTo(request.host, request.port);
}

}  // namespace duvariv
