// What the user and the event log are told.
#include <span>
#include <utility>

#include "games/client/api/client_api.h"
#include "games/client/dialogs/message_box.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/event_log.h"
#include "games/client/texts.h"
#include "outside/languages/english/client.h"

namespace games {
namespace {

// A ts_error code and the id of its text for ClientText.
struct ErrorText {
  int code;
  unsigned text;
};

// The general texts. The order doesn't matter as long as no code is listed twice. A code that is
// missing, such as kPortInUse, is shown by its number outside of connecting.
constexpr ErrorText kErrorTexts[] = {
    {ts_error::kLinkLost, text::kApiLinkLost},
    {ts_error::kModemFailed, text::kApiModemFailed},
    {ts_error::kNoDialTone, text::kApiNoDialTone},
    {ts_error::kNoCarrier, text::kApiNoCarrier},
    {ts_error::kLineBusy, text::kApiLineBusy},
    {ts_error::kServiceFailed, text::kApiServiceFailed},
    {ts_error::kConnectFailed, text::kApiConnectFailed},
    {ts_error::kDeleteFailed, text::kApiDeleteFailed},
    {ts_error::kUpdateFailed, text::kApiUpdateFailed},
    {ts_error::kFindFailed, text::kApiFindFailed},
    {ts_error::kCreateFailed, text::kApiCreateFailed},
    {ts_error::kProbeUnanswered, text::kApiProbeUnanswered},
    {ts_error::kPlayRefused, text::kApiPlayRefused},
    {ts_error::kGameDataFailed, text::kApiGameDataFailed},
    {ts_error::kLoginNotSent, text::kApiLoginNotSent},
    {ts_error::kRegistrationFailed, text::kApiRegistrationFailed},
    {ts_error::kAlreadyLoggedIn, text::kApiAlreadyLoggedIn},
    {ts_error::kNotRegistered, text::kApiNotRegistered},
    {ts_error::kBadPassword, text::kApiBadPassword},
    {ts_error::kBadNickname, text::kApiBadNickname},
    {ts_error::kLoginFailed, text::kApiLoginFailed},
    {ts_error::kAborted, text::kApiAborted},
    {ts_error::kLockFailed, text::kApiLockFailed},
    {ts_error::kNoMemory, text::kApiNoMemory},
    {ts_error::kNotFound, text::kApiNotFound},
    {ts_error::kCommandTooLong, text::kApiCommandTooLong},
    {ts_error::kSpawnFailed, text::kApiSpawnFailed},
    {ts_error::kChangeFolderFailed, text::kApiChangeFolderFailed},
    {ts_error::kBadArgument, text::kApiBadArgument},
    {ts_error::kBadBrowser, text::kApiBadBrowser},
    {ts_error::kNotInUse, text::kApiNotInUse},
    {ts_error::kBusy, text::kApiBusy},
    {ts_error::kInUse, text::kApiInUse},
    {ts_error::kBadHandle, text::kApiBadHandle},
    {ts_error::kFailed, text::kApiFailed},
    {ts_error::kTimedOut, text::kApiTimedOut},
    {ts_error::kBadOutput, text::kApiBadOutput},
    {ts_error::kBadInput, text::kApiBadInput},
    {ts_error::kHungUp, text::kApiHungUp},
    {ts_error::kIo, text::kApiIo},
    {ts_error::kProtocol, text::kApiProtocol},
};

// While connecting, these codes have texts of their own.
constexpr ErrorText kConnectErrorTexts[] = {
    {ts_error::kUnreachable, text::kConnectUnreachable},
    {ts_error::kWrongDialler, text::kConnectWrongDialler},
    {ts_error::kPortInUse, text::kConnectPortInUse},
    {ts_error::kFailed, text::kConnectLineFailed},
    {ts_error::kIo, text::kConnectBroken},
    {ts_error::kProtocol, text::kConnectBroken},
};

// Searches from the front, so the first entry for a code wins. An empty result means that the
// table doesn't know the code, and leaves the fallback to the caller.
std::optional<std::string> TextOf(int code, std::span<const ErrorText> table) {
  for (const ErrorText& entry : table)
    if (entry.code == code) return ClientText(entry.text);
  return {};
}

}  // namespace

std::string CTSClientApi::GetApiErrorString(int code) {
  return TextOf(code, kErrorTexts).value_or(ClientText(text::kApiUnknownError, code));
}

// `input` goes both ways: it fills the box's field before, and takes the field's content
// afterwards. That happens whatever the answer was, so a caller who cares must look at the answer
// before using the input.
int CTSClientApi::ShowMessage(std::string_view text, MessageStyle style, std::string* input) {
  CIFMessageBoxSvrFactory factory;
  CIFMessageBox& box = factory.CreateObject();
  if (input) box.SetInput(*input);
  const int answer = box.Show(text, style);
  if (input) *input = box.GetInput();
  return answer;
}

void CTSClientApi::ShowCCFailMessage() {
  CIFMessageBoxSvrFactory factory;
  factory.CreateObject(MessageBoxKind::kCardFailure).Show("", MessageStyle::kBare);
}

void CTSClientApi::ShowErrorMessage() {
  // The order of the two conditions matters: only a broken link may set the flag, or an ordinary
  // error would silence the report of a later lost link. The first broken link finds false and is
  // shown, the second finds true and is not. Await sets the flag when the player closes the main
  // window, and Connect clears it.
  if (IsLinkBroken() && std::exchange(link_error_shown_, true)) return;
  // The service's own words go to the user unchanged; only a bare code needs a table.
  const std::string text = event().kind == mtype::kServerText ? event().text : GetApiErrorString(event().error);
  ShowMessage(text, MessageStyle::kError);
}

void CTSClientApi::ShowTimeoutMessage() {
  // Without a call text nothing is shown, but ThrowUnlessArrived throws all the same.
  if (!call_text_.empty()) ShowMessage(ClientText(text::kCallTimedOut, call_text_), MessageStyle::kError);
}

// Only shows the error; Connect throws afterwards. The connect table goes before the general one:
// kFailed, which is in both, gets kConnectLineFailed here, while kLineBusy, which is only in the
// general one, gets kApiLineBusy.
void CTSClientApi::ShowConnectError(const tsEvent& error) {
  if (error.kind == mtype::kServerText)
    ShowMessage(std::string(error.text), MessageStyle::kNotice);
  else if (error.error == ts_error::kNotAuthenticated)
    ShowCCFailMessage();
  else
    ShowMessage(TextOf(error.error, kConnectErrorTexts).value_or(GetApiErrorString(error.error)));
}

void CTSClientApi::LogError(std::string_view text, std::string_view where) {
  if (log_) log_->LogError(text, where);
}

void CTSClientApi::LogError(const CTSDialog* dialog, std::string_view text) {
  // The dialog may be null, and the operation is then logged as empty.
  if (log_) log_->LogError(dialog, dialog ? dialog->operation() : "", text);
}

void CTSClientApi::LogEvent(const CTSDialog* dialog, std::string_view text) {
  if (log_) log_->LogEvent(dialog, dialog ? dialog->operation() : "", text);
}

void CTSClientApi::LogMessage(mtype kind) {
  if (log_) log_->LogMessage(unsigned(kind));
}

void CTSClientApi::LogApiError(std::string_view operation, int code) {
  // The log gets the general text of the code, also where the user is shown the operation's own
  // failure text.
  if (log_) log_->LogApiError(operation, GetApiErrorString(code));
}

}  // namespace games
