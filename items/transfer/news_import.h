// Brings the articles of a file into the newsgroups that somebody reads here, as if they had been fetched.
//
//   #! rnews 1234      an article of that many bytes follows, each line end counted once
//   #! rnews           without a number, it goes on to the next such line
//   @@@@END            a file without those lines has this one behind each article
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "items/transfer/import_file.h"
#include "store/records/installation.h"
#include "store/spool/news_spool.h"

namespace items {

class NewsImport {
 public:
  explicit NewsImport(const Installation& installation) : installation_(installation) {}

  [[nodiscard]] bool Open(std::string_view path);
  void Close();

  enum Result { kMore, kEnd, kFailed };
  // Imports the next articles, as many as fit into one transaction.
  [[nodiscard]] Result ImportSome();

  const std::string& subject() const { return subject_; }
  unsigned added() const { return outcome_.added; }
  unsigned duplicates() const { return outcome_.duplicates; }
  unsigned rejected() const { return outcome_.rejected; }  // nobody reads their groups

 private:
  struct Outcome {
    unsigned added = 0, duplicates = 0, rejected = 0;
    std::map<std::uint32_t, NewsSpool::Filed> fragments;  // the last of each set
  };

  Result ReadArticle(ImportedText& article);
  bool StoreTogether(std::span<const ImportedText> batch);
  bool Store(const ImportedText& article, Outcome& outcome);

  const Installation& installation_;
  ImportFile file_;
  enum class Form { kUnknown, kBatch, kPlain } form_ = Form::kUnknown;
  std::string subject_;
  Outcome outcome_;
};

}  // namespace items
