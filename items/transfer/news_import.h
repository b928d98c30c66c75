// Brings the articles of a file into the newsgroups that somebody reads here, as if they had been fetched.
//
//   #! rnews 1234      an article of that many bytes follows, each line end counted once
//   #! rnews           without a number, it goes on to the next such line
//   @@@@END            a file without those lines has this one behind each article
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "items/transfer/import_file.h"
#include "store/records/installation.h"

namespace items {

class NewsImport {
 public:
  explicit NewsImport(const Installation& installation) : installation_(installation) {}

  [[nodiscard]] bool Open(std::string_view path);
  void Close();

  enum Result { kMore, kEnd, kFailed };
  // Imports one article.
  [[nodiscard]] Result ImportNext();

  const std::string& subject() const { return subject_; }
  unsigned added() const { return added_; }
  unsigned duplicates() const { return duplicates_; }
  unsigned rejected() const { return rejected_; }  // nobody reads their groups

  std::function<void(std::uint32_t article)> on_stored;

 private:
  Result ReadArticle(ImportedText& article);
  bool Store(const ImportedText& article);

  const Installation& installation_;
  ImportFile file_;
  enum class Form { kUnknown, kBatch, kPlain } form_ = Form::kUnknown;
  std::string subject_;
  unsigned added_ = 0, duplicates_ = 0, rejected_ = 0;
};

}  // namespace items
