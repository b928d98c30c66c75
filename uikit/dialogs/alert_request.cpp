#include "uikit/dialogs/alert_request.h"

namespace uikit {
namespace {

constexpr int kUnwrapped = 0x04, kContinues = 0x08;

bool IsControl(char c) { return static_cast<unsigned char>(c) < 32; }

}  // namespace

std::string SanitizeAlertText(std::string_view text) {
  std::string result(text);
  for (char& c : result)
    if (IsControl(c) && c != '\n') c = c == '\r' ? '\n' : ' ';
  return result;
}

AlertRequest::AlertRequest(std::string_view text, int layout) : text_(1, char(layout)) {
  text_ += SanitizeAlertText(text);
}

AlertRequest::AlertRequest(unsigned text_id, int layout) : AlertRequest(LoadString(text_id), layout) {
  first_text_id_ = text_id;
}

AlertRequest::AlertRequest(const std::vector<std::string>& lines, int layout, std::string_view separator) {
  AppendLines(lines, layout, separator);
}

void AlertRequest::AppendId(unsigned text_id, int layout) {
  NoteTextId(text_id);
  Append(LoadString(text_id), layout);
}

void AlertRequest::AppendLines(const std::vector<std::string>& lines, int layout, std::string_view separator) {
  for (const std::string& line : lines)
    AppendSegment(line, &line == &lines.front() ? layout & ~kContinues : layout, separator);
}

void AlertRequest::AppendSegment(std::string_view text, int layout, std::string_view separator) {
  const bool continues = (layout & (kUnwrapped | kContinues)) == kContinues;
  layout &= ~kContinues;
  if (text.empty()) layout |= kUnwrapped;
  if (pending_layout_) text_ += pending_layout_;
  pending_layout_ = 0;
  if (continues) {
    text_ += SanitizeAlertText(separator);
  } else if (text.empty()) {
    pending_layout_ = char(layout);
    return;
  } else {
    text_ += char(layout);
  }
  text_ += SanitizeAlertText(text);
}

std::string AlertRequest::PlainText() const {
  std::string result = text_.substr(text_.empty() ? 0 : 1);
  for (char& c : result)
    if (IsControl(c)) c = '\n';
  return result;
}

}  // namespace uikit
