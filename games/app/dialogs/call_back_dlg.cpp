/*
 * Lets a leaving player ask for a call back and registers the wish with the service. OnAccept
 * checks the input without going online and posts kRegisterRequest if it is in order;
 * RegisterCallback then does the talking. Both report through SendQuit whether the player goes on
 * leaving or stays.
 */
#include "games/app/dialogs/call_back_dlg.h"

#include "games/client/api/client_api.h"
#include "games/client/settings/call_back_number.h"
#include "outside/languages/english/app.h"
#include "outside/languages/english/client.h"

namespace games {
namespace {

constexpr UINT kRegisterRequest = kFirstRequestMessage;
// In minutes. 24:00 gives 1,440 and passes, 24:01 doesn't.
constexpr long kLongestAvailability = 24 * 60;

}  // namespace

const MessageMap& CCallBackDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnCommand(kAccept, &CCallBackDlg::OnAccept),
                                  OnCommand(kCancelButton, &CCallBackDlg::OnCancelButton),
                                  On(kRegisterRequest, &CCallBackDlg::RegisterCallback),
                              }};
  return map;
}

skin::Form CCallBackDlg::Layout() {
  using namespace skin;
  constexpr int kTimeDigits = 2, kTimeWidth = 40;
  // Digits alone, two for a time: 99 hours and 99 minutes make 6,039 minutes at most, which fits
  // the 16 bits of the record.
  for (CTSEditBox* box : {&number_, &hours_, &minutes_}) box->SetFilter(kDigits);
  for (CTSEditBox* box : {&hours_, &minutes_}) box->SetMaxLength(kTimeDigits);
  // The limit comes from the record's own field, so a longer number can't be typed.
  number_.SetMaxLength(decltype(PlayerRecord::callbacknumber)::kMaxLength);
  number_.SetText(app().player.callback_number);
  return Popup(Title(text::kCallBackTitle),
               {Note(text::kCallBackHint), Put(call_me_, kCallMe, text::kCallMeBack),
                Field(text::kCallBackNumberLabel, Put(number_, kNumberBox)),
                Field(text::kCallBackHours, Put(hours_, kHoursBox).Width(kTimeWidth)),
                Field(text::kCallBackMinutes, Put(minutes_, kMinutesBox).Width(kTimeWidth))},
               {Button(kAccept, text::kOk).Default(), Button(kCancelButton, text::kCancel)});
}

void CCallBackDlg::OnAccept() {
  // An unticked choice or a time of zero means that no call is wanted, so the player leaves
  // without a request.
  if (!call_me_.GetValue() || Availability() == 0) {
    SendQuit(kGoOn);
  } else if (Availability() > kLongestAvailability) {
    ShowMessageBox(text::kCallBackTooLong, MessageStyle::kNotice);
  } else if (const std::string fault = CallBackNumberFault(settings(), number_.GetText()); !fault.empty()) {
    number_.SetFocus();  // before the box, since the connection may end meanwhile, and this window with it
    ShowMessageBox(fault, MessageStyle::kNotice);
  } else {
    PostEvent(kRegisterRequest);
  }
}

LRESULT CCallBackDlg::RegisterCallback(WPARAM, LPARAM) {
  return Request("RegisterCallback", [&] {
    try {
      // Changed as a copy. If the update throws, app().player keeps the old number; an unchanged
      // number isn't sent at all.
      CTSPlayerDetails changed = app().player;
      changed.callback_number = number_.GetText();
      if (changed.callback_number != app().player.callback_number) api()->UpdateObj(changed);
      app().player = changed;
      api()->CreateObj(CallbackRecord{.nickname = changed.nickname, .minutes = std::int16_t(Availability())},
                       text::kObjectCallBack);
      SendQuit(kGoOn);
    } catch (const CTSException&) {
      // A failed request keeps the player online instead of letting them leave without the call
      // back.
      SendQuit(kStay);
    }
  });
}

}  // namespace games
