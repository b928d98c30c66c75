/*
 * Measures the speed of encoding, decoding, rule matching, HTML reading and URL resolving with
 * Google Benchmark. Input is made before the timed loop, from fixed rules, so that runs can be
 * compared. The Base64 and quoted-printable decoders get lines that the matching encoders have
 * made. Where bytes per second are given, they count the input of the step measured: encoded
 * characters for a decoder, plain bytes for an encoder.
 */
#include <benchmark/benchmark.h>

#include "message/body/base64_encoder.h"
#include "message/body/charset_converter.h"
#include "message/body/decode_table.h"
#include "message/body/part_data.h"
#include "message/body/qp_encoder.h"
#include "message/body/regexp.h"
#include "message/body/transfer_decoder.h"
#include "message/html/html_reader.h"
#include "message/html/url.h"

namespace message {
namespace {

std::string Bytes(std::size_t size) {
  std::string bytes(size, '\0');
  std::uint32_t state = 1;
  // A fixed seed gives the same bytes in each run: the first state is 0x41C67EA6, which makes the
  // byte 0xC6. Higher bits are taken, as the lowest ones of such a generator repeat after a few
  // steps.
  for (char& byte : bytes) byte = char((state = state * 1103515245 + 12345) >> 16);
  return bytes;
}

std::string Text(std::size_t size) {
  std::string text;
  // Whole lines are added, so the text may exceed `size` by less than a line. Each has a letter
  // and a sign that quoted-printable must escape, which brings its 74 characters to 78, more than
  // the 76 allowed in a line.
  while (text.size() < size)
    text += "Some words of a letter, caf\xE9 and more = all that one writes to his friends\r\n";
  return text;
}

template <class Encoder>
std::vector<std::string> Encode(std::string_view bytes) {
  std::vector<TextBlocks> pieces;
  Encoder encoder;
  encoder.Begin(pieces);
  encoder.Write(bytes);
  encoder.End();
  std::vector<std::string> lines;
  ChunkReader reader(pieces[0]);
  // The views are copied, as the pieces and the reader end with this function.
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) lines.emplace_back(line);
  return lines;
}

template <class Decoder>
void DecodeLines(benchmark::State& state, const std::vector<std::string>& lines) {
  std::size_t size = 0;
  for (const std::string& line : lines) size += line.size();
  Decoder decoder;
  std::string bytes;
  for (auto _ : state) {
    decoder.Reset();
    for (const std::string& line : lines) {
      // Clearing keeps the memory, so allocation hardly enters the measurement.
      bytes.clear();
      decoder.Decode(line, bytes);
      benchmark::DoNotOptimize(bytes.data());
    }
  }
  state.SetBytesProcessed(std::int64_t(size) * state.iterations());
}

void Base64Decode(benchmark::State& state) {
  DecodeLines<Base64Decoder>(state, Encode<Base64Encoder>(Bytes(1'000'000)));
}
BENCHMARK(Base64Decode)->Name("decoding Base64");

void QuotedPrintableDecode(benchmark::State& state) {
  DecodeLines<QPDecoder>(state, Encode<QPEncoder>(Text(1'000'000)));
}
BENCHMARK(QuotedPrintableDecode)->Name("decoding quoted-printable");

template <class Encoder>
void EncodeText(benchmark::State& state) {
  const std::string text = Text(1'000'000);
  for (auto _ : state) {
    std::vector<TextBlocks> pieces;
    Encoder encoder;
    encoder.Begin(pieces);
    encoder.Write(text);
    encoder.End();
  }
  state.SetBytesProcessed(std::int64_t(text.size()) * state.iterations());
}
BENCHMARK(EncodeText<Base64Encoder>)->Name("encoding Base64");
BENCHMARK(EncodeText<QPEncoder>)->Name("encoding quoted-printable");

void Uudecode(benchmark::State& state) {
  // 'M' is 77, which stands for 77 - 32 = 45 bytes, and these take 60 characters.
  const std::string line = "M" + std::string(60, 'A');
  DecodeTable table;
  std::string bytes;
  std::uint16_t sum = 0;
  for (auto _ : state) {
    bytes.clear();
    benchmark::DoNotOptimize(table.DecodeDataLine(line, bytes));
    benchmark::DoNotOptimize(sum = BsdSum(bytes, sum));
  }
  state.SetBytesProcessed(std::int64_t(line.size()) * state.iterations());
}
BENCHMARK(Uudecode)->Name("decoding a uuencoded line");

void Attachment10MB(benchmark::State& state) {
  const std::vector<std::string> lines = Encode<Base64Encoder>(Bytes(10'000'000));
  for (auto _ : state) {
    PartData data(true, true);
    Base64Decoder decoder;
    std::string bytes;
    for (const std::string& line : lines) {
      bytes.clear();
      decoder.Decode(line, bytes);
      data.Append(bytes);
    }
    // Asking for the digest puts the MD5 into the time measured. The 10,000,000 bytes come in
    // 175,439 lines, each appended on its own.
    benchmark::DoNotOptimize(data.GetDigest());
  }
}
BENCHMARK(Attachment10MB)->Name("decoding an attachment of 10 MB, with its MD5");

void HundredRules(benchmark::State& state) {
  std::vector<std::string> lines;
  for (int i = 0; i < 28; ++i)
    lines.push_back("x-header-" + std::to_string(i) +
                    ": some words <list-owner@example.com>; one, two and a few more of them");
  std::vector<RegExp> rules;
  for (int i = 0; i < 100; ++i)
    rules.emplace_back((i % 2 ? "^sender: .*owner-list" : "^to:.*list") + std::to_string(i) + "@example\\.(com|org)",
                       true);
  // None of the 28 lines begins with "to:" or "sender:", so all 2,800 matches of a round fail.
  for (auto _ : state)
    for (const RegExp& rule : rules)
      for (const std::string& line : lines) benchmark::DoNotOptimize(rule.Match(line));
}
BENCHMARK(HundredRules)->Name("100 mailing-list rules on one header");

void ReadHtml(benchmark::State& state) {
  std::string html;
  while (html.size() < std::size_t(state.range(0)))
    html += "<p>Some <b>bold</b> words and a <a href=\"../page.html?a=1&amp;b=2\">link</a>, caf&eacute;<br>\n";
  HtmlReader reader("http://www.example.com/a/b");
  for (auto _ : state) reader.ReadText(html);
  state.SetBytesProcessed(std::int64_t(html.size()) * state.iterations());
}
BENCHMARK(ReadHtml)->Name("reading # bytes of HTML")->Arg(10'000)->Arg(1'000'000);

// Time has to grow with the length only.
void ResolveLongUrl(benchmark::State& state) {
  // There are as many steps up as folders, so each cancels one. Going through the whole path for
  // each step would take a time that grows with the square of the length; 100,000 folders make
  // 500,000 characters.
  std::string url;
  for (std::int64_t i = 0; i < state.range(0); ++i) url += "a/";
  for (std::int64_t i = 0; i < state.range(0); ++i) url += "../";
  for (auto _ : state) benchmark::DoNotOptimize(ResolveUrl(url, "x://h/"));
  state.SetBytesProcessed(std::int64_t(url.size()) * state.iterations());
}
BENCHMARK(ResolveLongUrl)->Name("resolving a URL of # folders")->Arg(1'000)->Arg(100'000);

}  // namespace
}  // namespace message
