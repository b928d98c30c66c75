// Cuts what a peer sends into lines. Every protocol reads its texts here, so all agree on where a text ends: at
// CR LF "." CR LF, and nowhere else.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace duvariv {

class PipeLineReader {
 public:
  static constexpr std::size_t kLongestLine = 65535;  // as in stored texts

  // More input is appended to this. Lines that were handed out are no longer valid then.
  std::string& Fill();

  // A command or a reply. It may end with a bare LF; what is too long is dropped. False when it isn't complete yet.
  [[nodiscard]] bool NextLine(std::string_view& line);
  // The size of all that NextLine has read or dropped since BeginReply.
  std::uint64_t reply_size() const { return reply_size_; }
  void BeginReply() { reply_size_ = 0; }

  // A line of a message or a listing, with a doubled dot undone. A bare LF ends a line, too, and one that is too long
  // goes on in the next; a dot behind either means nothing.
  enum class Text { kLine, kEnd, kIncomplete };
  [[nodiscard]] Text NextTextLine(std::string_view& line);
  bool GoesOn() const { return is_cut_; }  // whether the last line of a text was too long

 private:
  enum class Ending { kNone, kCrLf, kLf, kCut };
  Ending Cut(std::string_view& line);

  std::string buffer_;
  std::size_t position_ = 0;
  std::uint64_t reply_size_ = 0;
  bool at_line_start_ = true;
  bool is_dropping_ = false, is_cut_ = false;
};

}  // namespace duvariv
