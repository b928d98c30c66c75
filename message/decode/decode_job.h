// One run of the decode command: takes the text of many articles and messages, line by line, and writes the files that
// are found in it into a folder, also those that were cut into several articles.
//
//   DecodeLog log(folder);
//   DecodeJob job(folder, log, progress, mark_decoded);
//   for (article) {
//     job.BeginArticle(subject, article);
//     ... job.FeedLine(line) ...
//     job.EndArticle();
//   }
//   job.Finish();
//   log.Finish();
#pragma once

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/base/prompts.h"
#include "message/decode/file_assembler.h"

namespace message {

class DecodeJob {
 public:
  using Article = FileAssembler::Article;

  // `mark_decoded` is called for every article that gave a part to a sound file.
  DecodeJob(std::string folder, DecodeLog& log, Progress& progress, std::function<void(Article)> mark_decoded);

  void BeginArticle(std::string_view subject, Article article);
  void FeedLine(std::string_view line);  // without its line end
  // An attachment that the message reader has decoded. `verified` means that its checksum is right, or that it has
  // none.
  void FeedNamedData(std::string_view bytes, std::string_view name);
  void EndNamedData(bool complete, bool verified);
  void EndArticle();
  void Finish();

  // Whether the user has cancelled. Further input is then ignored.
  bool IsCancelled() const { return cancelled_; }

 private:
  using File = std::unique_ptr<FileAssembler>;

  bool CheckCancelled();
  void Cancel();
  void CheckWishes(SaveResult result);
  bool Offer(File& file, std::string_view line, bool& wanted);
  struct WaitingFile {
    File file;
    std::string subject;  // its key when it began to wait
  };
  using Waiting = std::list<WaitingFile>;
  void Wait(File file);
  File Take(Waiting::iterator waiting);
  std::optional<Waiting::iterator> FindBySubject();
  void MakeCurrent(File file);
  void Settle(File file);
  File NewFile();
  void MergeIntoOnlyFile();

  const std::string folder_;
  DecodeLog& log_;
  Progress& progress_;
  const std::function<void(Article)> mark_decoded_;
  bool cancelled_ = false;
  bool wants_no_more_ = false;  // An answer said so. After Cancel in the progress box, what was read is still written.
  unsigned calls_ = 0;

  std::string subject_;
  SubjectKey subject_key_;
  Article article_ = 0;
  bool subject_logged_ = false;

  File current_;  // got the last data, or is what the subject announces
  File spare_;    // gets the lines that `current_` rejects
  // Thousands of files may wait for more parts, and each article is looked for among them.
  Waiting waiting_;  // the latest first
  std::multimap<std::string, Waiting::iterator> waiting_by_subject_;
  std::multimap<std::string, File> written_;  // by subject
};

}  // namespace message
