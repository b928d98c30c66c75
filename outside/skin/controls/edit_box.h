// A field for text. It reports kChanged, kGotFocus and kLostFocus.
#pragma once

#include "outside/skin/controls/scroll_bar.h"

namespace skin {
// For SetFilter.
constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
constexpr std::string_view kAccentedLetters =
    "\x8A\x8C\x8E\x9A\x9C\x9E\x9F\xC0\xC1\xC2\xC3\xC4\xC5\xC6\xC7\xC8\xC9\xCA\xCB\xCC\xCD\xCE\xCF\xD0\xD1\xD2\xD3\xD4"
    "\xD5"
    "\xD6\xD8\xD9\xDA\xDB\xDC\xDD\xDE\xDF\xE0\xE1\xE2\xE3\xE4\xE5\xE6\xE7\xE8\xE9\xEA\xEB\xEC\xED\xEE\xEF\xF0\xF1\xF2"
    "\xF3"
    "\xF4\xF5\xF6\xF8\xF9\xFA\xFB\xFC\xFD\xFE\xFF";
constexpr std::string_view kLettersAndDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
}  // namespace skin

class CTSEditBox : public skin::Control {
 public:
  enum Case { kAsTyped, kCapitals };

  // Whether the player is in such a field, of any window of this thread.
  static bool HasKeyboard() { return FromHandle<CTSEditBox>(::GetParent(GetFocus())); }

  ~CTSEditBox() override { Detach(); }  // before its field goes, for the reason that ~Control gives

  std::string GetText() const { return field_.m_hWnd ? field_.GetWindowText() : text_; }
  void SetText(std::string_view text);
  void SetSelection(int start, int end);  // end -1: to the text's end
  void SelectAll() { SetSelection(0, -1); }
  void TypeAgain() { SetFocus(), SelectAll(); }  // after a refusal; nobody sees what stands in a password's box

  // These three govern what the user types or pastes. SetText obeys only the case.
  void SetFilter(std::string_view allowed) { filter_ = allowed; }  // empty allows all
  void SetConvertCase(Case convert) { case_ = convert; }
  void SetMaxLength(int characters);  // 0: no limit
  void SetPassword(bool on);
  void SetReadOnly(bool on);
  void SetMultiline(bool on) { multiline_ = on; }  // before the window exists

  void SetCaption(std::string_view text) override { SetText(text); }
  void SetToolTipText(std::string_view text) override;
  Fitting Fit() const override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  // The platform's edit control, which lies inside the rounded frame.
  class Field : public CWnd {
   public:
    explicit Field(CTSEditBox& box) : box_(box) {}
    LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

   private:
    bool TakeFocus();
    void Paste();
    CTSEditBox& box_;
  };

  void Paint(HDC dc) override;
  void Created() override;
  void ApplyProperties();
  void OnFieldEvent(UINT code);
  void PlaceParts();
  void ScrollTo(int line);
  void FollowWithBar();
  std::string Converted(std::string_view text) const;
  std::string Admitted(std::string_view typed) const;

  std::string text_;  // as last reported
  std::string filter_;
  Case case_ = kAsTyped;
  int max_length_ = 0;
  bool password_ = false, read_only_ = false, multiline_ = false;
  Field field_{*this};
  CTSScrollBar bar_{[this](int line) { ScrollTo(line); }};
};
