// Reads the lines that encoders and news posters write around encoded data. Blanks are all bytes up to the space;
// a match or a value that was read takes the blanks behind it along.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "message/body/decode_table.h"

namespace message {

class DecodeScanner {
 public:
  explicit DecodeScanner(std::string_view line) : rest_(line) {}

  std::string_view rest() const { return rest_; }
  bool SkipBlanks();                            // whether something follows
  bool MatchKeyword(std::string_view keyword);  // without regard to case
  bool MatchKeywords(std::initializer_list<std::string_view> keywords);
  std::string_view ReadWord();  // empty at the end
  std::optional<std::uint32_t> ReadNumber();
  // Returns the text before the literal. The literal must not be at the end of the line.
  std::optional<std::string_view> FindLiteral(std::string_view literal);

 private:
  std::string_view rest_;
};

// "[2/5]" in a subject: which part of a file the message holds.
struct SubjectKey {
  std::string key;  // the same for all parts
  int part = -1;    // from 0
  int total = 0;
  std::size_t position = 0;  // where the number stood in the key
};
SubjectKey NormalizeSubject(std::string_view subject);

// The line in front of a section of a file that was cut for posting.
struct PieceHeader {
  enum Kind {
    kNone,
    kSectionFile,       // [ Section: 2/5  File: cat.jpg ...
    kSectionOfEncoder,  // section 2 of uuencode 4.13 of file cat.jpg ..., section 2 of 5 of file cat.jpg < uuencode ...
    kArchiveName,       // Archive-name: cat/part02
    kNamePart,          // cat.jpg part 2/5
    kUuLite,            // [Section: 2/5 cat.jpg UULite ...
    kSectionNumber,     // section 2/5 file cat.jpg
    kBinHex,            // (This file must be converted with BinHex 4.0)
    kNamedData,         // no line at all: an attachment that comes decoded
  };
  Kind kind = kNone;
  std::string name;
  int part = 0;      // from 0
  int encoding = 0;  // a DecodeTable::Kind, if the line tells
};
// Parses a header line of the given kind, or of any kind with kNone.
std::optional<PieceHeader> ParsePieceHeader(std::string_view line, PieceHeader::Kind kind = PieceHeader::kNone);
// Whether a header line of that kind means the file of that name.
bool SameFileName(PieceHeader::Kind kind, std::string_view known, std::string_view found);

// Checksum and size, as encoders write them behind a section or a file.
struct CheckLine {
  bool whole_file = false;  // Otherwise it is for one section.
  std::optional<std::uint32_t> sum;
  std::uint32_t size = 0;
};
std::optional<CheckLine> ParseCheckLine(std::string_view line);

// The name in "begin 644 cat.jpg".
std::optional<std::string_view> ParseBeginLine(std::string_view line);
bool IsEndLine(std::string_view line);
bool IsTableLine(std::string_view line);

}  // namespace message
