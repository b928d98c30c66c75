/*
 * Collects the parts of one file by number and writes them out in order. Lines go through
 * BlockReader, whose hooks OpenBlock, WriteBytes and StoreBlock fill `data_` and move it into
 * `parts_`; an attachment that comes decoded uses the same hooks without the line parsing. Finish
 * or FinishIncomplete then saves the unbroken run of parts from 0. `sound_` remembers a failed
 * section check, so that the file is still written, but its articles aren't handed back as
 * decoded.
 */
#include "message/decode/file_assembler.h"

#include <algorithm>

#include "core/base/text.h"
#include "message/decode/part_sum.h"

namespace message {

// A new file takes the part number but still returns false. Loosely, the text before the counter
// must open the known key and hold a letter from a to z, and the totals must agree: "cat.jpg (2/5)
// again" gives "cat.jpg(", which fits the key "cat.jpg()".
bool FileAssembler::MatchSubject(const SubjectKey& subject, bool loosely) {
  if (first_subject_ && subject.key != key_) {
    const std::string_view start = std::string_view(subject.key).substr(0, subject.position);
    if (!loosely || subject.total != total_ || !key_.starts_with(start)) return false;
    if (std::ranges::none_of(start, [](char c) { return c >= 'a' && c <= 'z'; })) return false;
  }
  part_ = subject.part;
  return first_subject_.has_value();
}

void FileAssembler::AttachSubject(std::string_view text, Article article, bool logged) {
  const SubjectKey subject = NormalizeSubject(text);
  article_ = article;
  // The first subject stays for BaseName, while key and total follow the latest one. A part number
  // that is already known is kept.
  if (!first_subject_) first_subject_ = text;
  key_ = subject.key;
  total_ = subject.total;
  if (part_ == kNoPart) part_ = subject.part;
  if (!logged) log_.SubjectPart(text, part_ + 1);
  awaits_subject_ = false;
}

FileAssembler::Answer FileAssembler::TakeLine(std::string_view line) {
  if (encoding_ == kNamedData) return kNotMine;
  Answer answer;
  do answer = Step(line);
  while (answer == kAgain);
  return answer;
}

void FileAssembler::EndArticle() {
  if (encoding_ != kNamedData) {
    EndText();
  } else if (data_) {
    // StoreBlock empties `data_`, so a second call stores nothing. EndNamedData must come first,
    // as StoreBlock notes the file's end only if `end_seen_` is set.
    part_ = 0;
    StoreBlock();
  }
  awaits_subject_ = true;
}

void FileAssembler::StartNamedData(std::string_view name) {
  encoding_ = kNamedData;
  header_kind_ = PieceHeader::kNamedData;
  name_ = name;
  OpenBlock();
}

void FileAssembler::TakeNamedData(std::string_view bytes) { WriteBytes(bytes); }

void FileAssembler::EndNamedData(bool complete, bool verified) {
  named_ended_ = true;
  end_seen_ = true;
  named_complete_ = complete;
  named_verified_ = verified;
}

void FileAssembler::StoreBlock() {
  if (section_check_) {
    if (section_check_->sum != section_sum_) log_.PartChecksumError(name_, part_ + 1);
    if (section_check_->size != section_size_) log_.PartSizeError(name_, part_ + 1);
    if (section_check_->sum != section_sum_ || section_check_->size != section_size_) sound_ = false;
  }
  const auto digest = data_->GetDigest().value_or(Md5Digest::Bytes{});
  // The first copy of a part wins. A repeat is only logged, and an end that came with it is
  // ignored too.
  if (!parts_.try_emplace(part_, data_, digest, encoding_, article_).second)
    LogDuplicate(part_);
  else if (end_seen_)
    last_part_ = part_;
  data_.reset();
}

void FileAssembler::LogDuplicate(int part) { log_.DuplicatePart(name_.empty() ? "UNKNOWN" : name_, part + 1); }

// With the end in part 4, five entries are needed.
bool FileAssembler::IsComplete() const { return last_part_ && parts_.size() == std::size_t(*last_part_) + 1; }

bool FileAssembler::Had(const FileAssembler& other) const {
  if (key_ != other.key_ || header_kind_ != other.header_kind_ || encoding_ != other.encoding_) return false;
  if (!name_.empty() && !other.name_.empty() && !SameFileName(header_kind_, name_, other.name_)) return false;
  // Digests are compared rather than data, because Finish lets go of the data but keeps the
  // entries.
  return std::ranges::all_of(other.parts_, [this](const auto& theirs) {
    const auto ours = parts_.find(theirs.first);
    return ours != parts_.end() && ours->second.digest == theirs.second.digest;
  });
}

void FileAssembler::LogAsRepeated(const FileAssembler& other) {
  for (const auto& entry : other.parts_) LogDuplicate(entry.first);
}

void FileAssembler::TakeOverParts(FileAssembler& other) {
  if (other.total_ != total_ || other.encoding_ != encoding_) return;
  if (!other.name_.empty() && !SameFileName(other.header_kind_, name_, other.name_)) return;
  for (auto& [number, part] : other.parts_) {
    if (!parts_.try_emplace(number, part).second)
      LogDuplicate(number);
    else if (other.last_part_ == number)
      last_part_ = number;
  }
  other.parts_.clear();
  if (!file_sum_) file_sum_ = other.file_sum_;
  if (!file_size_) file_size_ = other.file_size_;
  sound_ &= other.sound_;
}

std::vector<std::shared_ptr<PartData>> FileAssembler::LeadingParts() const {
  std::vector<std::shared_ptr<PartData>> parts;
  for (const auto& [number, part] : parts_) {
    // The map is sorted, so the size is the next number due: parts 0, 1 and 3 give two, and
    // without part 0 there are none.
    if (std::size_t(number) != parts.size()) break;
    parts.push_back(part.data);
  }
  return parts;
}

// What the first subject calls a file: "cat" in "Re: cat.jpg (2/5)".
std::string FileAssembler::BaseName() const {
  std::string_view rest = first_subject_ ? std::string_view(*first_subject_) : std::string_view();
  for (std::size_t dot; (dot = rest.find('.')) != rest.npos;) {
    const std::string_view before = rest.substr(0, dot);
    const std::string_view word = before.substr(before.find_last_of(" \t") + 1);
    rest.remove_prefix(dot + 1);
    const std::size_t length = std::min(rest.find_first_of(" \t"), rest.size());
    // A dot counts only if a word stands before it and one to six characters follow: in "New.
    // cat.jpg" the first dot is passed over, and the result is "cat".
    if (!word.empty() && length >= 1 && length <= 6) return std::string(word);
    rest.remove_prefix(length);
  }
  return "attach";
}

bool FileAssembler::CheckFile(std::span<const std::shared_ptr<PartData>> parts) {
  if (encoding_ == kNamedData) {
    if (named_complete_ && !named_verified_) log_.FileChecksumError(name_);
    return named_complete_ && named_verified_;
  }
  if (encoding_ == kBinHex) return binhex_.error() == BinHexDecoder::kNone;
  std::uint16_t sum = 0;
  std::size_t size = 0;
  for (const auto& part : parts) {
    // The sum runs on from part to part and depends on their order.
    if (file_sum_) sum = PartSum(*part, sum);
    size += part->size();
  }
  const bool same_sum = !file_sum_ || *file_sum_ == sum;
  const bool same_size = !file_size_ || *file_size_ == size;
  if (!same_sum) log_.FileChecksumError(name_);
  if (!same_size) log_.FileSizeError(name_);
  return same_sum && same_size;
}

SaveResult FileAssembler::Save(std::span<const std::shared_ptr<PartData>> parts, const std::string& folder,
                               std::string& saved_name) {
  saved_name = name_;
  const SaveResult result = SaveDecodedFile(parts, folder, saved_name, BaseName());
  if (result == SaveResult::kSkipped || result == SaveResult::kCancelled) log_.Cancelled(name_);
  return result;
}

SaveResult FileAssembler::Finish(const std::string& folder, std::vector<Article>& articles) {
  const auto parts = LeadingParts();
  std::string saved_name;
  const SaveResult result = Save(parts, folder, saved_name);
  if (result == SaveResult::kSaved) {
    // CheckFile comes first so that its errors are logged even when `sound_` is already false.
    if (CheckFile(parts) && sound_) {
      for (const auto& entry : parts_) {
        articles.push_back(entry.second.article);
        log_.ArticleDecoded(entry.second.article);
      }
      log_.FileDecoded(saved_name);
    } else {
      log_.Suspect(saved_name);
    }
  }
  for (auto& entry : parts_) entry.second.data.reset();
  return result;
}

SaveResult FileAssembler::FinishIncomplete(const std::string& folder) {
  if (name_.empty())
    log_.PartsMissingSubject(first_subject_.value_or(std::string()));
  else
    log_.PartsMissing(name_);
  const auto parts = LeadingParts();
  std::string saved_name;
  // Nothing is asked or written if part 0 is missing.
  return parts.empty() ? SaveResult::kSkipped : Save(parts, folder, saved_name);
}

}  // namespace message
