// The text of a message to the user, built piece by piece:
//
//   AlertRequest request(kCannotRead);
//   request.AppendBlankLine();
//   request.Append(path, kAlertPath);
//   AlertWarnId(owner, text::kErrorTitle, request);
//
// Each segment is led by a layout byte and runs to the next one. Segments hold no other bytes below 32 but line ends.
//
//   bits 0-1  2: centred (only when wrapped)
//   bit 2     not wrapped
//   bit 3     only when adding: continues the segment before
//   bit 4     a path, shortened until it fits
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/base/format.h"
#include "platform/base/resources.h"
#include "uikit/namespace.h"

namespace uikit {

enum AlertLayout : unsigned char {
  kAlertLeft = 0x01,
  kAlertCentered = 0x02,
  kAlertLines = 0x05,  // at the left, not wrapped
  kAlertBlock = 0x06,  // names, lists: not wrapped, the widest of them is centred
  kAlertPath = 0x16,
  kAlertContinued = 0x0A,
};

class AlertRequest {
 public:
  AlertRequest() = default;
  AlertRequest(std::string_view text, int layout = kAlertCentered);  // NOLINT: the implicit conversion is intended
  AlertRequest(const std::string& text, int layout = kAlertCentered) : AlertRequest(std::string_view(text), layout) {}
  AlertRequest(const char* text, int layout = kAlertCentered) : AlertRequest(std::string_view(text), layout) {}
  explicit AlertRequest(unsigned text_id, int layout = kAlertCentered);
  AlertRequest(const std::vector<std::string>& lines, int layout, std::string_view separator = {});

  // An empty text becomes a blank line once another one follows it.
  void Append(std::string_view text, int layout = kAlertCentered) { AppendSegment(text, layout, {}); }
  void AppendId(unsigned text_id, int layout = kAlertCentered);
  void AppendBlankLine() { Append({}); }
  // All lines as they are. With kAlertContinued they make one segment with the separator between them.
  void AppendLines(const std::vector<std::string>& lines, int layout, std::string_view separator = {});
  // With inserts, as core/base/format.h has them.
  template <class... T>
  void AppendFormat(std::string_view format, int layout, std::string_view separator, const T&... inserts) {
    AppendSegment(FormatStr(format, inserts...), layout, separator);
  }
  template <class... T>
  void AppendFormatId(unsigned text_id, int layout, std::string_view separator, const T&... inserts) {
    NoteTextId(text_id);
    AppendFormat(LoadString(text_id), layout, separator, inserts...);
  }

  const std::string& GetText() const { return text_; }  // with the layout bytes
  std::string PlainText() const;
  unsigned first_text_id() const { return first_text_id_; }  // also the number of its help page

 private:
  void AppendSegment(std::string_view text, int layout, std::string_view separator);
  void NoteTextId(unsigned text_id) {
    if (!first_text_id_) first_text_id_ = text_id;
  }

  std::string text_;
  char pending_layout_ = 0;  // of an empty segment at the end
  unsigned first_text_id_ = 0;
};

// Line ends become LF, other control characters blanks.
std::string SanitizeAlertText(std::string_view text);

}  // namespace uikit
