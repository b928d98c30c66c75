#include "message/decode/decode_job.h"

#include <algorithm>
#include <utility>

namespace message {

constexpr unsigned kLinesBetweenLooks = 64;  // at the user's Cancel

DecodeJob::DecodeJob(std::string folder, DecodeLog& log, Progress& progress, std::function<void(Article)> mark_decoded)
    : folder_(std::move(folder)), log_(log), progress_(progress), mark_decoded_(std::move(mark_decoded)) {}

bool DecodeJob::CheckCancelled() {
  if (!cancelled_ && calls_++ % kLinesBetweenLooks == 0 && progress_.IsCancelled()) {
    cancelled_ = true;
    log_.SetCancelled();
  }
  return cancelled_;
}

void DecodeJob::BeginArticle(std::string_view subject, Article article) {
  subject_ = subject;
  subject_key_ = NormalizeSubject(subject);
  article_ = article;
  subject_logged_ = false;
  log_.ArticleRead();
  for (const bool loosely : {false, true}) {
    const auto found =
        std::ranges::find_if(waiting_, [&](const File& file) { return file->MatchSubject(subject_key_, loosely); });
    if (found == waiting_.end()) continue;
    current_ = std::move(*found);
    waiting_.erase(found);
    return;
  }
}

// Whether the file takes the line.
bool DecodeJob::Offer(File& file, std::string_view line, bool& wanted) {
  if (!file) return false;
  const auto answer = file->TakeLine(line);
  wanted |= answer == FileAssembler::kFree;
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
    for (auto file = waiting_.begin(); file != waiting_.end(); ++file) {
      if (!(*file)->TakesHeaders() || !Offer(*file, line, wanted)) continue;
      File found = std::move(*file);
      waiting_.erase(file);
      return MakeCurrent(std::move(found));
    }
  }
  if (wanted) return;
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
  const auto had = std::ranges::find_if(written_, [&](const File& other) { return other->Had(*file); });
  if (had != written_.end()) return (*had)->LogAsRepeated(*file);
  if (!file->IsComplete()) {
    waiting_.push_front(std::move(file));
    return;
  }
  for (const Article article : file->Finish(folder_)) mark_decoded_(article);
  written_.push_front(std::move(file));
}

// Parts with different subjects can still be joined if only one file is incomplete.
void DecodeJob::MergeIntoOnlyFile() {
  const auto is_begun = [](const File& file) { return file->HoldsFirstPart(); };
  if (!written_.empty() || std::ranges::count_if(waiting_, is_begun) != 1) return;
  const auto found = std::ranges::find_if(waiting_, is_begun);
  File only = std::move(*found);
  waiting_.erase(found);
  for (const File& other : waiting_) only->TakeOverParts(*other);
  std::erase_if(waiting_, [](const File& other) { return !other->HoldsParts(); });
  Settle(std::move(only));
}

void DecodeJob::Finish() {
  EndArticle();
  MergeIntoOnlyFile();
  for (const File& file : waiting_) file->FinishIncomplete(folder_);
  waiting_.clear();
}

}  // namespace message
