// Turns the text of a writer window into the bodies of one or more outgoing messages, with the MIME fields that belong
// to them, after asking the user about anything that may be damaged in transit.
//
//   PostingConverter posting(text, fields, settings);
//   if (posting.CheckCharacters(scan, accepted).answer != PostingConverter::kGoOn) return;
//   auto size = posting.CheckSize(local_only);
//   auto sections = posting.Build(is_cancelled);
//   for (section number, from 1) {
//     posting.SetSectionContentType(number, sections->size());
//     ... store the section under the header of `fields` ...
//   }
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "message/header/header_fields.h"
#include "message/posting/text_writers.h"

namespace message {

class PostingConverter {
 public:
  enum Format { kPlain, kEnriched, kBoth };  // kBoth: for the reader to choose
  // The most demanding transfer encoding that the attachments need.
  enum Transfer { k7Bit = 2, k8Bit = 3, kBinary = 4 };

  struct Settings {
    bool is_news = false;
    bool is_mime = false;
    bool resends = false;    // stored messages, unchanged
    Format format = kPlain;  // without MIME, always plain
    bool proportional_font = false;
    int author = 0;  // for message ids
    std::string domain;
  };

  // What the text engine found in the text.
  struct Range {
    std::size_t begin = 0, end = 0;
  };
  struct Scan {
    bool has_eight_bit = false;
    Transfer transfer = k7Bit;
    char odd_character = ' ';  // the first character that may be damaged in transit
    std::optional<Range> odd_place;
    std::optional<Range> long_line;
  };

  PostingConverter(const WrittenText& text, HeaderFields& fields, Settings settings);

  enum Answer { kGoOn, kShowRange, kStop };
  struct Checked {
    Answer answer = kGoOn;
    Range range;
  };
  Checked CheckCharacters(const Scan& scan, bool accepted);

  struct Estimate {
    bool needs_mime = false;
    std::size_t bytes = 0, lines = 0;
  };
  // Asks the user to confirm a long text, unless `skip_question` is set. Returns nothing if the user cancels.
  std::optional<Estimate> CheckSize(bool skip_question);

  // Build calls this regularly with the number of bytes written. If it returns true, Build stops and returns nothing.
  using StopTest = std::function<bool(std::size_t bytes)>;
  std::optional<std::vector<TextBlocks>> Build(StopTest stop);
  void SetSectionContentType(std::size_t number, std::size_t total);
  // Of a message in one section: how many lines the signature has.
  std::size_t signature_lines() const { return signature_lines_; }

  // For attachments that write themselves.
  bool is_mime() const { return settings_.is_mime; }
  void WritePartHeader(LineWriter& out, const ContentFields& part);
  std::string InCharsetOfText(std::string_view characters) const { return ForWire(characters, charset_); }
  bool IsStopped(std::size_t bytes);

 private:
  // What was written in one go, in pieces that don't exceed the limit.
  struct Run {
    std::vector<TextBlocks> pieces;
    PostedPart* part = nullptr;
  };

  std::string Name() const;  // "article" or "message"
  bool Ask(std::string question) const;
  bool IsMultipart() const { return (settings_.is_mime && has_parts_) || settings_.format == kBoth; }
  ContentFields TextType(bool is_enriched) const;
  void SetBodyContentType();
  void BeginPart(LineWriter& out, const ContentFields& part, const std::string& boundary);
  std::size_t LongestSection() const;
  LineWriter::Limits Limits() const;
  void WriteRun(std::vector<Run>& runs, const std::function<void(LineWriter& out)>& write);
  void WriteText(TextElements elements, std::vector<Run>& runs);
  void WriteTextAs(Format format, TextElements elements, LineWriter& out);
  std::vector<TextBlocks> Join(std::vector<Run> runs);

  const WrittenText& text_;
  HeaderFields& fields_;
  Settings settings_;
  bool has_parts_ = false;
  bool has_eight_bit_ = false, has_eight_bit_name_ = false;
  WireCharset charset_ = WireCharset::kLatin1;
  Transfer transfer_ = k7Bit;
  bool splits_ = false;
  std::string partial_id_;
  std::string boundary_;
  bool preamble_pending_ = false;
  StopTest stop_;
  bool stopped_ = false;
  std::size_t bytes_ = 0;      // written in finished runs
  std::size_t last_size_ = 0;  // of the section being filled
  std::size_t signature_lines_ = 0;
};

}  // namespace message
