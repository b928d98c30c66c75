// Tells which lines of a text are encoded data, and decodes them. It reads line by line and never goes back:
//
//   Archive-name: cat/part01          what posters write in front of a section
//   table                             followed by two lines with the characters that the encoder used
//   begin 644 cat.jpg                 maybe wrapped
//   M_]C_X``02D9)1@`!`0```0`!``#_     a block of data lines; one empty line may lie between two of them
//   `
//   end
//   sum -r/size 12345/6789 section    and checks behind them
//
// A later part of a file has no "begin". Where the subject or a header line tells that one may come, four data lines in
// a row are taken for it; fewer are text. So a file in two articles is answered like this:
//
//   cat.jpg (1/2)                       cat.jpg (2/2)
//   Here is my cat.     kFree           And the rest of it.   kNotMine
//   begin 644 cat.jpg   kMine           M_]C_X``02D9)         kOnProbation, three times
//   M_]C_X``02D9)       kMine           M@`$!`0```0`!         kMine
//                                       end                   kMine
//
// What becomes of the data is up to the derived class.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "message/body/binhex_decoder.h"
#include "message/decode/decode_scanner.h"

namespace message {

class BlockReader {
 public:
  enum Answer {
    kFree,         // Text, with which no other file can begin.
    kNotMine,      // Text for this file, which has data already; another one may begin with the line.
    kOnProbation,  // Probably data; further data lines must confirm it.
    kMine,
    kAgain,  // The open block ended before this line; offer the line again.
  };
  enum Encoding { kUnknown, kUuencode, kXxencode, kOwnTable, kBinHex, kNamedData };

 protected:
  static constexpr int kNoPart = -1;

  explicit BlockReader(bool sum_sections) : sum_sections_(sum_sections) {}
  virtual ~BlockReader() = default;

  Answer Step(std::string_view line) { return (this->*handler_)(line); }  // without its line end
  void CloseBlock();                                                      // if one is open
  void EndText();

  // Whether any data of the file has been stored.
  virtual bool HoldsParts() const = 0;
  virtual void OpenBlock() = 0;
  virtual void WriteBytes(std::string_view bytes) = 0;
  virtual void StoreBlock() = 0;  // it is complete

  // These describe the file.
  std::string name_;
  Encoding encoding_ = kUnknown;
  PieceHeader::Kind header_kind_ = PieceHeader::kNone;
  std::optional<std::uint32_t> file_sum_;  // as written beside the data
  std::optional<std::uint32_t> file_size_;
  BinHexDecoder binhex_;

  // These describe the text, or its current block.
  int part_ = kNoPart;  // the one expected or being read, from 0
  bool end_seen_ = false;
  std::uint16_t section_sum_ = 0;
  std::uint32_t section_size_ = 0;
  std::optional<CheckLine> section_check_;

 private:
  using Handler = Answer (BlockReader::*)(std::string_view line);

  // The states. Each takes a line and chooses the state for the next one.
  Answer Idle(std::string_view line);         // within text
  Answer InTable(std::string_view line);      // the encoder's characters, then "begin"
  Answer AfterBegin(std::string_view line);   // perhaps the rest of the name, then the first data line
  Answer InData(std::string_view line);       // data lines
  Answer AfterData(std::string_view line);    // The data is complete: "end" is expected.
  Answer DataEnded(std::string_view line);    // It broke off, as at the end of a section. A checksum may follow.
  Answer AfterEnd(std::string_view line);     // Checksums may follow.
  Answer InBinHex(std::string_view line);     // from its comment line to the last ":"
  Answer BinHexEnded(std::string_view line);  // Empty lines may follow.

  Answer GoOn(Handler handler, Answer answer = kMine);  // sets the next state
  void Remember();
  void Restore();
  Answer GoBack();  // Undoes a false start.
  Answer Close();
  bool AbsorbsBlank(std::string_view line);
  bool TakeBegin(std::string_view line);
  bool TakeHeader(std::string_view line);
  bool TakeCheck(std::string_view line);
  std::optional<std::size_t> StartBlock(std::string_view line);  // how many bytes its first line gave
  std::optional<std::size_t> DecodeLine(std::string_view line);
  void Accept();
  void CountLine(std::string_view line);
  void FlushBytes();

  bool sum_sections_;
  Handler handler_ = &BlockReader::Idle;
  DecodeTable table_;
  std::string header_name_;  // as header lines have it
  std::string table_text_;
  bool header_seen_ = false;
  bool begin_seen_ = false;
  bool name_wrapped_ = false;
  bool blank_absorbed_ = false;
  bool block_open_ = false;
  bool block_closed_ = false;
  int probation_ = 0;  // so many more data lines are needed
  std::string bytes_;  // decoded, and not written yet

  // The state before a possible false start.
  struct Known {
    DecodeTable table;
    std::string name;
    Encoding encoding = kUnknown;
  };
  Known known_;
};

}  // namespace message
