/*
 * Shows one form for four tools, with a box for the host, a read-only box for status text and, for
 * telnet, a port. The button and GoTo() both end in Go(), which remembers the host in the settings
 * and passes it to the tool's document. SetReady(false) locks the form: the fields and the button
 * are disabled, and Go() does nothing until SetReady(true) is called.
 */
#include "duvariv/tools/windows/dialsock.h"

#include "core/base/text.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/tools/windows/strings.h"
#include "duvariv/tools/windows/tool_doc.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/standard_commands.h"

namespace duvariv {
namespace {

using namespace layout;

enum : unsigned { kHostField = 1211, kStatusField = 1212, kPortField = 1213 };
constexpr int kHistoryLength = 9, kStatusWidth = 72, kStatusLines = 7, kPingLines = 13;

Part Host() { return Combo{kHostField}.Editable(); }
Part Status(int lines) { return Edit{kStatusField}.Lines(lines).ReadOnly().Width(kStatusWidth).Grow(); }
Part Answers(std::string_view go) { return Buttons{Button{IDOK, go}, IDCANCEL}; }

// The forms share their control ids, so one class can serve them. Ping gets the taller status box
// because its answers are appended there.
const DialogTable kForms[] = {
    {Dialsock::kPingForm,
     "",
     {.page = true},
     Row{Label{"&Machine to be \"pinged\""}, Host()},
     Status(kPingLines),
     Answers("&Ping!")},
    {Dialsock::kTracerouteForm,
     "",
     {.page = true},
     Row{Label{"Target &machine"}, Host()},
     Status(kStatusLines),
     Answers("S&tart")},
    {Dialsock::kTelnetForm,
     "",
     {.page = true},
     Row{Label{"&Telnet to:"}, Host(), Label{"&Port:"}, Edit{kPortField}.Width(10)},
     Status(kStatusLines),
     Answers("Co&nnect")},
    {Dialsock::kFingerForm,
     "",
     {.page = true},
     Row{Label{"Fin&ger:"}, Host()},
     Status(kStatusLines),
     Answers("Co&nnect")},
};

}  // namespace

Dialsock::Dialsock(Form form, std::string history_section)
    : XFormView(form),
      host_(*this, kHostField, {std::move(history_section), "", "HOST"}, {.list_limit = kHistoryLength}),
      status_(*this, kStatusField, {.select_on_tab = false}) {}

const MessageMap& Dialsock::Messages() {
  static const MessageMap map{XFormView::Messages(),
                              {On(WM_SIZE, &Dialsock::OnSize), On(WM_SETFOCUS, &Dialsock::OnSetFocus),
                               OnCommand(IDOK, &Dialsock::Go), OnCommand(IDCANCEL, &Dialsock::Cancel),
                               // The frame's keys and menus mean the field that is in use.
                               OnCommand(ID_EDIT_COPY, &Dialsock::OnCopy), OnCommand(ID_EDIT_PASTE, &Dialsock::OnPaste),
                               OnCommand(ID_EDIT_SELECT_ALL, &Dialsock::OnSelectAll)}};
  return map;
}

ToolDoc& Dialsock::document() const { return *static_cast<ToolDoc*>(GetDocument()); }

void Dialsock::OnInitialUpdate() {
  XFormView::OnInitialUpdate();
  host_.Load(GetConfiguration().settings());
  SetDlgItemText(m_hWnd, kPortField, "telnet");
  CFrameWnd* frame = GetParentFrame();
  // The frame's outer size less the view's client size is what the borders and bars take. Adding
  // the form's size gives the new frame: outer width 500, client width 480 and a form of 400 make
  // 420. The layout must be brought up to date first, or the view would be measured before the
  // frame has placed it.
  frame->RecalcLayout();
  const RECT whole = frame->GetWindowRect(), client = GetClientRect();
  const SIZE needed = GetFormSize();
  frame->SetWindowPos(0, 0, 0, Width(whole) - client.right + needed.cx, Height(whole) - client.bottom + needed.cy,
                      SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void Dialsock::OnSize() { ArrangeDialog(m_hWnd); }

void Dialsock::OnSetFocus() {
  // While the form is locked the host box is disabled and cannot take the focus, so Cancel gets
  // it.
  SendMessage(WM_NEXTDLGCTL, GetDlgItem(is_ready_ ? kHostField : unsigned{IDCANCEL}), true);
}

std::string Dialsock::port() const { return std::string(Trim(GetDlgItemText(m_hWnd, kPortField))); }

void Dialsock::SetReady(bool is_ready) {
  is_ready_ = is_ready;
  for (const unsigned control : {unsigned{IDOK}, unsigned{kHostField}, unsigned{kPortField}})
    ::EnableWindow(GetDlgItem(control), is_ready);
  // Disabling a control does not move the focus off it, so the focus is set anew, but only in the
  // active frame, so that a background window does not take it.
  if (GetActiveWindow() == *GetParentFrame()) OnSetFocus();
}

void Dialsock::GoTo(const std::string& host, const std::string& port) {
  host_.SetWindowText(host);
  SetDlgItemText(m_hWnd, kPortField, port);
  Go();
}

void Dialsock::Go() {
  if (!is_ready_) return;
  status_.Clear();
  // A blank name stops here, before the history is touched. Any other is saved before the
  // connection starts, so it is remembered even if that fails.
  const std::string host(Trim(host_.GetTextAdded(text::kRemoteNameMissing).text));
  if (host.empty()) return;
  host_.Save(GetConfiguration().settings());
  GetConfiguration().settings().Save();
  document().StartWithHost(host);
}

void Dialsock::Cancel() { document().CloseRequest(); }

void Dialsock::OnCopy() { ::SendMessage(::GetFocus(), WM_COPY); }

void Dialsock::OnPaste() { ::SendMessage(::GetFocus(), WM_PASTE); }

void Dialsock::OnSelectAll() { ::SendMessage(::GetFocus(), EM_SETSEL, 0, -1); }

}  // namespace duvariv
