/*
 * Measures how fast MimeMessage reads a stored message from start to end, with a uuencoded file in
 * the text, a base64 attachment, or plain text alone. Each benchmark builds its message once,
 * outside the timed loop, and hands it to a shared routine that parses it anew in every iteration.
 * A part factory that only adds up decoded sizes stands in for the window. Its total must equal
 * the size of the original bytes, or the run ends with an error.
 */
#include <benchmark/benchmark.h>

#include "message/body/base64_encoder.h"
#include "message/mime/mime_message.h"

namespace message {
namespace {

class CountedParts : public PartFactory {
 public:
  void AddAttachment(DisplayText&, const AttachmentInfo& info) override { bytes += info.data->size(); }
  void AddEncodedFile(DisplayText&, const EncodedFileInfo& info) override { bytes += info.file.data->size(); }
  std::size_t bytes = 0;
};

class ReaderDocument : public MimeDocument {
 public:
  // When quoting, attachments are skipped for a summary and would never reach the counter.
  ReadPurpose Purpose() const override { return ReadPurpose::kReading; }
};

std::string Bytes(std::size_t size) {
  std::string bytes(size, '\0');
  std::uint32_t state = 1;
  // The fixed seed gives the same bytes on every run. Bits 16 to 23 are taken because the low bits
  // of such a generator repeat quickly; the first state, 1103527590, gives 0xC6.
  for (char& byte : bytes) byte = char((state = state * 1103515245 + 12345) >> 16);
  return bytes;
}

void Read(benchmark::State& state, TextBlocks& message, std::size_t expected) {
  std::size_t size = 0;
  for (const Chunk& chunk : message.chunks()) size += chunk.bytes.size();
  for (auto _ : state) {
    ChunkReader lines(message);
    CountedParts parts;
    ReaderDocument document;
    MimeMessage mime({.lines = lines}, {.parts = &parts, .document = &document});
    if (!mime.Read() || parts.bytes != expected) state.SkipWithError("not read");
  }
  state.SetBytesProcessed(state.iterations() * std::int64_t(size));
}

void AddHeader(TextBlocks& message) {
  for (const char* line : {"From: ann@example.com", "To: bob@example.com", "Subject: cat.jpg"}) message.Append(line);
}

void ShowUuencodedArticle(benchmark::State& state) {
  const std::string bytes = Bytes(45 * 50000);
  TextBlocks message;
  AddHeader(message);
  message.Append("");
  message.Append("begin 644 cat.jpg");
  for (std::size_t at = 0; at < bytes.size(); at += 45) {
    // "M" is 32 + 45, the count of bytes in a full line. The size is a multiple of 45, so no
    // shorter line is needed.
    std::string line = "M";
    for (std::size_t i = at; i < at + 45; i += 3) {
      const auto byte = [&](std::size_t n) { return std::uint32_t(std::uint8_t(bytes[i + n])); };
      const std::uint32_t group = byte(0) << 16 | byte(1) << 8 | byte(2);
      // Bytes 0, 0, 1 give the groups 0, 0, 0, 1 and so "```!".
      for (int shift = 18; shift >= 0; shift -= 6)
        line += char((group >> shift & 63) ? (group >> shift & 63) + 32 : 96);
    }
    message.Append(line);
  }
  for (const char* line : {"`", "end"}) message.Append(line);
  Read(state, message, bytes.size());
}
BENCHMARK(ShowUuencodedArticle)->Name("showing a uuencoded article of 2 MB");

void ReadTenMegabyteAttachment(benchmark::State& state) {
  const std::string bytes = Bytes(10 << 20);
  std::vector<TextBlocks> pieces;
  Base64Encoder encoder;
  encoder.Begin(pieces);
  for (const char* line : {"From: ann@example.com", "To: bob@example.com", "Subject: cat", "MIME-Version: 1.0",
                           "Content-Type: image/jpeg", "Content-Transfer-Encoding: base64"})
    encoder.AddLine(line);
  Md5Digest digest;
  digest.Update(bytes);
  const Md5Digest::Bytes sum = digest.Final();
  encoder.AddLine("Content-MD5: " +
                  Base64Encoder::EncodeToString({reinterpret_cast<const char*>(sum.data()), sum.size()}));
  encoder.AddLine("");
  encoder.Write(bytes);
  encoder.End();
  Read(state, pieces[0], bytes.size());
}
BENCHMARK(ReadTenMegabyteAttachment)->Name("reading a message with an attachment of 10 MB");

void ShowPlainText(benchmark::State& state) {
  TextBlocks message;
  AddHeader(message);
  message.Append("");
  for (int i = 0; i < 20000; ++i) message.Append("Some words of a letter, and more that one writes to friends");
  Read(state, message, 0);
}
BENCHMARK(ShowPlainText)->Name("showing a plain text of 20,000 lines");

}  // namespace
}  // namespace message
