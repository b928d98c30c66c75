/*
 * Bytes come in pieces of any size and go out as lines of Base64. A line is encoded when a full 57
 * bytes are held, a multiple of three, so padding can occur in the last one alone. End sends the
 * rest and has to follow the last Write.
 */
#include "message/body/base64_encoder.h"

#include <cstdint>

#include "message/body/transfer_decoder.h"

namespace message {
namespace {

constexpr std::size_t kBytesInLine = 57;

}  // namespace

std::string Base64Encoder::EncodeToString(std::string_view bytes) {
  // One byte makes two digits and two bytes make three; the '=' put here first stays in the other
  // places.
  std::string text((bytes.size() + 2) / 3 * 4, '=');
  char* out = text.data();
  while (!bytes.empty()) {
    const std::string_view group = bytes.substr(0, 3);
    std::uint32_t bits = 0;
    for (std::size_t i = 0; i < 3; ++i) bits = bits << 8 | (i < group.size() ? std::uint8_t(group[i]) : 0u);
    for (std::size_t i = 0; i <= group.size(); ++i) out[i] = kBase64Alphabet[bits >> (18 - 6 * i) & 63];
    out += 4;
    bytes.remove_prefix(group.size());
  }
  return text;
}

void Base64Encoder::Begin(std::vector<TextBlocks>& output, const Limits& limits) {
  LineWriter::Begin(output, limits);
  held_.clear();
}

void Base64Encoder::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    const std::string_view taken = bytes.substr(0, kBytesInLine - held_.size());
    held_ += taken;
    bytes.remove_prefix(taken.size());
    if (held_.size() < kBytesInLine) return;
    AddLine(EncodeToString(held_));
    held_.clear();
  }
}

std::size_t Base64Encoder::End() {
  Add(EncodeToString(held_));
  held_.clear();
  return LineWriter::End();
}

}  // namespace message
