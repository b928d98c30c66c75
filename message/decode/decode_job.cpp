/*
 * Sorts lines into files. A line goes first to current_, then, if it is a header line, to the
 * waiting files, and at last to spare_; whichever takes it becomes current_. The file it displaces
 * passes through Settle, which drops it, reports it as repeated, writes it or lets it wait for
 * more parts. Wait and Take change the list and its index by subject together, and Finish writes
 * what the incomplete files have.
 */
#include "message/decode/decode_job.h"

#include <algorithm>
#include <utility>

namespace message {

constexpr unsigned kLinesBetweenLooks = 64;  // at the user's Cancel

DecodeJob::DecodeJob(std::string folder, DecodeLog& log, Progress& progress, std::function<void(Article)> mark_decoded)
    : folder_(std::move(folder)), log_(log), progress_(progress), mark_decoded_(std::move(mark_decoded)) {}

bool DecodeJob::CheckCancelled() {
  // calls_ starts at 0, so the first call asks at once, then the 65th, the 129th and so on. Once
  // cancelled_ is set, nobody is asked again.
  if (!cancelled_ && calls_++ % kLinesBetweenLooks == 0 && progress_.IsCancelled()) Cancel();
  return cancelled_;
}

void DecodeJob::Cancel() {
  cancelled_ = true;
  log_.SetCancelled();
}

void DecodeJob::BeginArticle(std::string_view subject, Article article) {
  subject_ = subject;
  subject_key_ = NormalizeSubject(subject);
  article_ = article;
  subject_logged_ = false;
  log_.ArticleRead();
  // This assignment bypasses Settle, so current_ must be empty, as EndArticle leaves it. If the
  // article brings nothing for the file, EndArticle lets it wait again, now as the latest.
  if (const auto found = FindBySubject()) current_ = Take(*found);
}

void DecodeJob::Wait(File file) {
  // The key is copied before the file is moved away. A multimap puts equal keys in the order of
  // insertion, which is why FindBySubject finds the latest one just before the end of its range.
  const std::string subject = file->subject_key();
  waiting_.push_front({std::move(file), subject});
  waiting_by_subject_.emplace(subject, waiting_.begin());
}

DecodeJob::File DecodeJob::Take(Waiting::iterator waiting) {
  const auto [begin, end] = waiting_by_subject_.equal_range(waiting->subject);
  // Several files can share a subject, so the entry is found by its iterator. It must go before
  // the list element does, because erasing that invalidates the iterator.
  waiting_by_subject_.erase(std::find_if(begin, end, [&](const auto& entry) { return entry.second == waiting; }));
  File file = std::move(waiting->file);
  waiting_.erase(waiting);
  return file;
}

// The latest file with the same subject, or else one whose subject begins alike.
std::optional<DecodeJob::Waiting::iterator> DecodeJob::FindBySubject() {
  const std::string& key = subject_key_.key;
  if (const auto [begin, end] = waiting_by_subject_.equal_range(key); begin != end)
    if (const auto latest = std::prev(end)->second; latest->file->MatchSubject(subject_key_)) return latest;
  const std::string start = key.substr(0, subject_key_.position);
  // An empty start would fit every key.
  if (start.empty()) return std::nullopt;
  // The index is sorted, so keys with the same beginning are neighbours: for "cat", the walk
  // passes "cat" and "cat 2" and stops at "dog".
  for (auto next = waiting_by_subject_.lower_bound(start);
       next != waiting_by_subject_.end() && next->first.starts_with(start); ++next)
    if (next->second->file->MatchSubject(subject_key_, true)) return next->second;
  return std::nullopt;
}

// Whether the file takes the line.
bool DecodeJob::Offer(File& file, std::string_view line, bool& wanted) {
  if (!file) return false;
  const auto answer = file->TakeLine(line);
  wanted |= answer == FileAssembler::kFree;
  // A line on probation counts as taken, but the subject is attached only at kMine, because such
  // lines may still turn out to be text.
  if (answer != FileAssembler::kOnProbation && answer != FileAssembler::kMine) return false;
  if (answer == FileAssembler::kMine && file->awaits_subject()) {
    file->AttachSubject(subject_, article_, subject_logged_);
    subject_logged_ = true;
  }
  return true;
}

void DecodeJob::FeedLine(std::string_view line) {
  if (CheckCancelled()) return;
  bool wanted = false;
  if (Offer(current_, line, wanted)) return;
  // Thousands of files may be waiting, so they are offered only a header line that could name one of them.
  if (!waiting_.empty() && ParsePieceHeader(line)) {
    for (auto waiting = waiting_.begin(); waiting != waiting_.end(); ++waiting) {
      if (!waiting->file->TakesHeaders() || !Offer(waiting->file, line, wanted)) continue;
      // Take erases the element under `waiting`, so the loop has to be left here.
      return MakeCurrent(Take(waiting));
    }
  }
  if (wanted) return;
  // The spare file is kept from line to line, so it can remember what came before a "begin". Once
  // it becomes current_, the move leaves spare_ null and the next rejected line makes a new one.
  if (!spare_) spare_ = NewFile();
  if (Offer(spare_, line, wanted)) MakeCurrent(std::move(spare_));
}

void DecodeJob::FeedNamedData(std::string_view bytes, std::string_view name) {
  if (CheckCancelled()) return;
  if (!current_ || !current_->TakesNamedData()) {
    MakeCurrent(NewFile());
    current_->StartNamedData(name);
    current_->AttachSubject(subject_, article_, subject_logged_);
    subject_logged_ = true;
  }
  current_->TakeNamedData(bytes);
}

void DecodeJob::EndNamedData(bool complete, bool verified) {
  // After a cancel, FeedNamedData may have started no file.
  if (current_ && current_->TakesNamedData()) current_->EndNamedData(complete, verified);
}

void DecodeJob::EndArticle() {
  spare_.reset();
  MakeCurrent({});
}

DecodeJob::File DecodeJob::NewFile() {
  auto file = std::make_unique<FileAssembler>(log_);
  file->MatchSubject(subject_key_);
  return file;
}

void DecodeJob::MakeCurrent(File file) {
  File former = std::exchange(current_, std::move(file));
  if (former) Settle(std::move(former));
}

void DecodeJob::Settle(File file) {
  file->EndArticle();
  if (!file->HoldsParts()) return;
  // A part of a file that is already written is caught here; otherwise it would wait as an
  // incomplete file of its own.
  const auto [begin, end] = written_.equal_range(file->subject_key());
  const auto had = std::find_if(begin, end, [&](const auto& entry) { return entry.second->Had(*file); });
  if (had != end) return had->second->LogAsRepeated(*file);
  if (!file->IsComplete()) return Wait(std::move(file));
  if (wants_no_more_) return;
  std::vector<Article> articles;
  CheckWishes(file->Finish(folder_, articles));
  for (const Article article : articles) mark_decoded_(article);
  // The file is kept whatever Finish answered, so that later copies are recognised. std::move is
  // only a cast here, so subject_key() can still be read in the same call.
  written_.emplace(file->subject_key(), std::move(file));
}

void DecodeJob::CheckWishes(SaveResult result) {
  if (result != SaveResult::kCancelled) return;
  wants_no_more_ = true;
  Cancel();
}

// Parts with different subjects can still be joined if only one file is incomplete.
void DecodeJob::MergeIntoOnlyFile() {
  const auto is_begun = [](const WaitingFile& waiting) { return waiting.file->HoldsFirstPart(); };
  // With two begun files it would be unclear which one the other parts belong to.
  if (!written_.empty() || std::ranges::count_if(waiting_, is_begun) != 1) return;
  File only = Take(std::ranges::find_if(waiting_, is_begun));
  for (const WaitingFile& other : waiting_) only->TakeOverParts(*other.file);
  Settle(std::move(only));
}

void DecodeJob::Finish() {
  // This comes first so that the last article's file is among the waiting ones when they are
  // merged.
  EndArticle();
  MergeIntoOnlyFile();
  for (const WaitingFile& waiting : waiting_)
    if (!wants_no_more_ && waiting.file->HoldsParts()) CheckWishes(waiting.file->FinishIncomplete(folder_));
  waiting_by_subject_.clear();
  waiting_.clear();
}

}  // namespace message
