// One file that a decode run puts together from the articles that hold its parts, in whatever order they come.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/part_data.h"
#include "message/decode/block_reader.h"
#include "message/decode/decode_log.h"
#include "message/decode/save_decoded_file.h"

namespace message {

class FileAssembler : private BlockReader {
 public:
  using BlockReader::Answer;
  using BlockReader::kFree;
  using BlockReader::kMine;
  using BlockReader::kNotMine;
  using BlockReader::kOnProbation;
  using Article = std::uint32_t;  // the caller's id for an article

  explicit FileAssembler(DecodeLog& log) : BlockReader(true), log_(log) {}

  // Whether an article with that subject continues this file; if so, the part that the subject names is expected next.
  // With `loosely`, text may follow the number: "cat.jpg (2/5) again".
  bool MatchSubject(const SubjectKey& subject, bool loosely = false);
  const std::string& subject_key() const { return key_; }
  // AttachSubject is needed once for each article that brings data.
  bool awaits_subject() const { return awaits_subject_; }
  void AttachSubject(std::string_view subject, Article article, bool logged);

  Answer TakeLine(std::string_view line);  // without its line end
  void EndArticle();

  // An attachment that comes decoded, in place of lines.
  void StartNamedData(std::string_view name);
  bool TakesNamedData() const { return encoding_ == kNamedData && !named_ended_; }
  void TakeNamedData(std::string_view bytes);
  void EndNamedData(bool complete, bool verified);

  bool HoldsParts() const override { return !parts_.empty(); }
  bool HoldsFirstPart() const { return parts_.contains(0); }
  bool IsComplete() const;
  bool TakesHeaders() const { return header_kind_ != PieceHeader::kNone; }
  // Whether this file, which is already written, contained all parts of the other one.
  bool Had(const FileAssembler& other) const;
  void LogAsRepeated(const FileAssembler& other);
  // Adds parts that came under another subject, unless they name another file.
  void TakeOverParts(FileAssembler& other);

  // Writes the file into the folder and tells the log. When all is well, `articles` are those that it came from.
  SaveResult Finish(const std::string& folder, std::vector<Article>& articles);
  // The run is over, and parts are missing: writes what there is up to the first gap.
  SaveResult FinishIncomplete(const std::string& folder);

 private:
  struct Part {
    std::shared_ptr<PartData> data;
    Md5Digest::Bytes digest{};
    Encoding encoding = kUnknown;
    Article article = 0;
  };

  void OpenBlock() override { data_ = std::make_shared<PartData>(true); }
  void WriteBytes(std::string_view bytes) override { data_->Append(bytes); }
  void StoreBlock() override;
  std::vector<std::shared_ptr<PartData>> LeadingParts() const;
  void LogDuplicate(int part);
  SaveResult Save(std::span<const std::shared_ptr<PartData>> parts, const std::string& folder, std::string& saved_name);
  std::string BaseName() const;
  bool CheckFile(std::span<const std::shared_ptr<PartData>> parts);

  DecodeLog& log_;
  std::map<int, Part> parts_;       // by their numbers from 0
  std::optional<int> last_part_;    // the one with the file's end
  std::shared_ptr<PartData> data_;  // of the block being read
  bool sound_ = true;

  bool awaits_subject_ = true;
  std::optional<std::string> first_subject_;
  std::string key_;
  int total_ = 0;
  Article article_ = 0;

  bool named_ended_ = false;
  bool named_complete_ = false;
  bool named_verified_ = false;
};

}  // namespace message
