#include "message/body/qp_encoder.h"

#include "core/base/text.h"
#include "core/text/hex.h"

namespace message {
namespace {

constexpr std::size_t kWidth = 76;
constexpr std::string_view kFrom = "From ";           // would begin a new message in a mailbox file
constexpr std::size_t kLookAhead = kFrom.size() - 1;  // also finds a line end behind a blank

constexpr bool IsReadable(char c) { return c == '\t' || (c >= ' ' && c <= '~' && c != '='); }

}  // namespace

void QPEncoder::Begin(std::vector<TextBlocks>& output, const Limits& limits) {
  LineWriter::Begin(output, limits);
  held_.clear();
}

// Encodes all but the last `keep` bytes, whose encoding depends on what follows. Returns how many were encoded.
std::size_t QPEncoder::Encode(std::string_view bytes, std::size_t keep) {
  std::size_t done = 0;
  std::size_t run = 0;  // readable ones behind those done
  auto add_run = [&] {
    Add(bytes.substr(done, run));
    done += run;
    run = 0;
  };
  while (done + run + keep < bytes.size()) {
    const std::string_view left = bytes.substr(done + run);
    if (left.starts_with("\r\n")) {
      add_run();
      EndLine();
      done += 2;
      continue;
    }
    const std::size_t column = line().size() + run;
    const bool at_line_end = left.substr(1).starts_with("\r\n");
    const bool readable =
        IsReadable(left[0]) && !(at_line_end && IsBlank(left[0])) && !(column == 0 && left.starts_with(kFrom));
    const std::size_t room = kWidth - (at_line_end ? 0 : 1);  // for the sign that joins the lines
    if (column + (readable ? 2 : 3) > room) {
      add_run();
      AddLine("=");
    } else if (readable) {
      ++run;
    } else {
      add_run();
      std::string encoded = "=";
      AppendHexByte(encoded, left[0]);
      Add(encoded);
      ++done;
    }
  }
  add_run();
  return done;
}

void QPEncoder::Write(std::string_view bytes) {
  const std::size_t held = held_.size();
  held_ += bytes.substr(0, kLookAhead);
  const std::size_t done = Encode(held_, kLookAhead);
  if (done < held) {
    held_.erase(0, done);
    return;
  }
  bytes.remove_prefix(done - held);
  held_ = bytes.substr(Encode(bytes, kLookAhead));
}

std::size_t QPEncoder::End() {
  Encode(held_, 0);
  held_.clear();
  if (!line().empty()) Add("=");  // no line end follows
  return LineWriter::End();
}

}  // namespace message
