/*
 * Runs one modal message box and turns the button that closes it into an answer code. Show stores
 * the text and style, then Run opens the box. Layout, Answers and OnInitDialog read the style to
 * choose the picture, the field or list, the buttons and the timer. Password text travels through
 * input_, which the caller sets before Show and reads after it.
 */
#include "games/client/dialogs/message_box_dlg.h"

#include "games/client/settings/ts_registry.h"
#include "outside/languages/english/common.h"
#include "outside/skin/pictures.h"
#include "platform/window/hold_keys.h"

namespace games {

namespace {

constexpr unsigned kCloseMilliseconds = 30000;
constexpr int kFieldWidth = 100, kListHeight = 5 * skin::kRowHeight + skin::kGrid;

// A style without a case here, such as kBare or kList, gives 0, and Layout then leaves the picture
// out.
unsigned PictureOf(MessageStyle style) {
  switch (style) {
    case MessageStyle::kQuestion:
    case MessageStyle::kConfirm:
      return picture::kSkinQuestion;
    case MessageStyle::kInput:
      return picture::kSkinKey;
    case MessageStyle::kError:
      return picture::kSkinWarning;
    case MessageStyle::kPlain:
      return picture::kSkinInformation;
    case MessageStyle::kNotice:
    case MessageStyle::kTimedNotice:
      return picture::kSkinStop;
    default:
      return 0;
  }
}

// While a request runs, nothing has the focus, and what the player types waits.
bool HasTypedAhead() {
  // PM_NOREMOVE leaves the key in the queue, so that asking doesn't swallow it. The null window
  // covers the windows of this thread.
  MSG key;
  return PeekMessage(&key, 0, WM_KEYDOWN, WM_KEYDOWN, PM_NOREMOVE);
}

// What was typed in the window before waits while the box is open, and then goes on to where it was meant for.
struct HeldKeys {
  // Holding and releasing must pair up on the same window, so the handle is const and copying is
  // forbidden: a copy's destructor would release the keys early.
  explicit HeldKeys(HWND window) : top(window) { HoldKeys(top, true); }
  HeldKeys(const HeldKeys&) = delete;
  ~HeldKeys() { HoldKeys(top, false); }

  const HWND top;
};

}  // namespace

const MessageMap& CMessageBoxDlg::Messages() {
  // The timer shares the Close button's handler, so a timed notice that runs out also answers
  // IDOK.
  static const MessageMap map{CIFMessageBox::Messages(),
                              {
                                  OnCommand(kCloseButton, &CMessageBoxDlg::OnClose),
                                  OnCommand(kFirstButton, &CMessageBoxDlg::OnFirst),
                                  OnCommand(kSecondButton, &CMessageBoxDlg::OnSecond),
                                  OnControl(kInputField, skin::kChanged, &CMessageBoxDlg::OnInputChanged),
                                  On(WM_TIMER, &CMessageBoxDlg::OnClose),
                              }};
  return map;
}

int CMessageBoxDlg::Show(std::string_view text, MessageStyle style) {
  if (style == MessageStyle::kNever) return 0;
  text_ = text;
  style_ = style;
  const bool has_typed_ahead = HasTypedAhead();
  // A password box gets no pause, because the first keys typed there belong to the password.
  typing_.Await(style != MessageStyle::kInput && (has_typed_ahead || CTSEditBox::HasKeyboard()));
  // The active window is read before Run, while it is still the one the player was typing in.
  const HeldKeys typed_before(GetActiveWindow());
  return Run();
}

// A box that opens while the player types must not be closed unread by the next blank.
bool CMessageBoxDlg::PreTranslateMessage(const MSG& message) {
  // The pause is asked first, so that a key it drops doesn't reach the base class.
  return typing_.Drops(message) || CIFMessageBox::PreTranslateMessage(message);
}

skin::Form CMessageBoxDlg::Layout() {
  using namespace skin;
  Items parts;
  if (const unsigned picture = PictureOf(style_)) parts.push_back(Picture(picture, kMessagePicture).Centre());
  parts.push_back(Column({Space(), Put(message_, kMessageText, text_), Space()}).Gap(0));
  if (style_ == MessageStyle::kInput) {
    field_.SetFilter(kLettersAndDigits);
    field_.SetConvertCase(CTSEditBox::kCapitals);
    field_.SetMaxLength(int(kPasswordLength));
    field_.SetPassword(true);
    field_.SetText(input_);
    parts.push_back(Put(field_, kInputField).Width(kFieldWidth).Centre());
  }
  if (style_ == MessageStyle::kList) {
    // The list may still hold the rows of an earlier Show, so it is emptied before it is filled.
    list_.ResetContent();
    for (const std::string& row : rows_) list_.AddItem(Escape(row));
    parts.push_back(Put(list_, kList).Height(kListHeight));
  }
  parts.push_back(Buttons(Answers()).Centre());
  return {Form::Shape::kPopup, kMessageBox, Column(std::move(parts))};
}

skin::Items CMessageBoxDlg::Answers() {
  using namespace skin;
  if (style_ == MessageStyle::kQuestion)
    return {Put(first_, kFirstButton, text::kYes).Default(), Button(kSecondButton, text::kNo)};
  if (style_ == MessageStyle::kInput || style_ == MessageStyle::kConfirm)
    return {Put(first_, kFirstButton, text::kOk).Default(), Button(kSecondButton, text::kCancel)};
  return {Button(kCloseButton, text::kClose).Default().Focused()};
}

bool CMessageBoxDlg::OnInitDialog() {
  // OK starts disabled only over an empty password. In other styles it is enabled again, in case
  // an earlier password box left it disabled.
  first_.SetEnabled(style_ != MessageStyle::kInput || !input_.empty());
  if (style_ == MessageStyle::kTimedNotice) SetTimer(kCloseTimer, kCloseMilliseconds);
  return true;
}

void CMessageBoxDlg::OnFirst() {
  // The text is fetched before EndDialog, while the field is still in use.
  if (style_ == MessageStyle::kInput) input_ = field_.GetText();
  EndDialog(style_ == MessageStyle::kInput ? IDOK : IDYES);
}

void CMessageBoxDlg::OnSecond() {
  // Cancelling empties the text, so GetInput doesn't hand back what SetInput put there.
  if (style_ == MessageStyle::kInput) input_.clear();
  EndDialog(style_ == MessageStyle::kInput ? IDCANCEL : IDNO);
}

}  // namespace games
