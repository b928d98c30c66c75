/*
 * Splits a file into articles and files them in the news spool, many to a transaction. After Open,
 * the caller repeats ImportSome while it returns kMore, then calls Close. ReadArticle finds where
 * each article ends, StoreTogether puts a batch into one transaction, and Store decides whether an
 * article is new, known or completes a known one. The form found at the first article is kept for
 * the next, and the counts change only with a committed batch.
 */
#include "items/transfer/news_import.h"

#include <charconv>

#include "core/records/file_transaction.h"
#include "message/header/message_header.h"
#include "store/admin/site_settings.h"
#include "store/news/group_files.h"
#include "store/spool/news_spool.h"

namespace items {

namespace {

constexpr std::string_view kBatchLine = "#! rnews", kPlainEnd = "@@@@END";

// Returns 0 if the line has no number.
std::uint64_t ReadCount(std::string_view line) {
  // For "#! rnews 1234" this leaves "1234". With nothing behind the word the search finds no
  // position, the whole line goes, and the count stays 0.
  line.remove_prefix(std::min(line.find_first_not_of(" \t", kBatchLine.size()), line.size()));
  std::uint64_t count = 0;
  std::from_chars(line.data(), line.data() + line.size(), count);
  return count;
}

}  // namespace

bool NewsImport::Open(std::string_view path) {
  form_ = Form::kUnknown;
  subject_.clear();
  outcome_ = {};
  return file_.Open(path);
}

void NewsImport::Close() {
  file_.Close();
  installation_.groups->CloseIdle();
}

NewsImport::Result NewsImport::ReadArticle(ImportedText& article) {
  std::string_view line;
  ImportFile::Result result;
  do {
    // Once the file is known as a batch, all is skipped up to the next "#! rnews", such as the
    // rest of an article whose count was too small.
    result = file_.NextLine(line);
  } while (result == ImportFile::kLine && (line.empty() || (form_ == Form::kBatch && !line.starts_with(kBatchLine))));
  if (result != ImportFile::kLine) return result == ImportFile::kEnd ? kEnd : kFailed;
  std::uint64_t rest = 0;
  if (line.starts_with(kBatchLine)) {
    form_ = Form::kBatch;
    rest = ReadCount(line);
  } else {
    form_ = Form::kPlain;
    // This line is already the first of the article's header.
    file_.PutBack();
  }

  const bool is_counted = rest > 0;
  while (!is_counted || rest > 0) {
    result = file_.NextLine(line);
    if (result != ImportFile::kLine) break;
    if (form_ == Form::kPlain && line == kPlainEnd) break;
    // A count that reaches into the next article was wrong.
    const bool is_too_long = is_counted && line.size() + 1 > rest;
    if (form_ == Form::kBatch && line.starts_with(kBatchLine) && (!is_counted || is_too_long)) {
      file_.PutBack();
      break;
    }
    // A line that the count cuts through is still added whole, and ends the article.
    rest = is_too_long ? 0 : rest - (is_counted ? line.size() + 1 : 0);
    article.Add(line);
  }
  // An article cut off by the end of the file still counts as read; the next call then returns
  // kEnd.
  return result == ImportFile::kFailed ? kFailed : kMore;
}

NewsImport::Result NewsImport::ImportSome() {
  constexpr std::size_t kMostArticles = 1000, kMostBytes = 4 << 20;
  std::vector<ImportedText> batch;
  Result result = kMore;
  for (std::size_t bytes = 0; batch.size() < kMostArticles && bytes < kMostBytes;) {
    ImportedText article;
    // Articles read before the end or a failure are still stored below, and only then is this
    // result returned.
    if ((result = ReadArticle(article)) != kMore) break;
    if (article.lines.empty()) continue;
    bytes += article.body.counts().bytes;
    batch.push_back(std::move(article));
  }
  if (!batch.empty() && !StoreTogether(batch)) {
    // The batch failed as a whole, so its articles are stored one by one.
    for (const ImportedText& article : batch)
      if (!StoreTogether({&article, 1})) return kFailed;
  }
  return result;
}

bool NewsImport::StoreTogether(std::span<const ImportedText> batch) {
  // Counted in a copy, so that a batch that fails and is stored again one by one isn't counted
  // twice.
  Outcome outcome = outcome_;
  {
    core::FileTransaction transaction({installation_.news, installation_.news_spool});
    if (!transaction) return false;
    for (const ImportedText& article : batch)
      if (!Store(article, outcome)) return false;
    if (!transaction.Commit()) return false;
  }
  // Fragments that can't be joined stay as they are.
  for (const auto& [set, fragment] : std::exchange(outcome.fragments, {}))
    static_cast<void>(installation_.news_spool->JoinFragments(fragment, installation_.site->values().domain));
  outcome_ = std::move(outcome);
  return true;
}

bool NewsImport::Store(const ImportedText& article, Outcome& outcome) {
  MessageHeader header(true);
  header.ParseHeaders(article.lines);
  // Without an id an article can't be recognized later. It is passed over and appears in none of
  // the counts, but the import goes on.
  if (header.message_id.empty()) return true;
  header.received_time = {};                                  // Its time here begins anew.
  if (IsOfMailingList(header)) header.cancelled_ids.clear();  // Anybody can write to a list, under any name.
  subject_ = header.subject;
  const bool has_body = !article.body.IsEmpty();
  NewsSpool& spool = *installation_.news_spool;
  std::optional<BaseFile::KnownMessage> known = spool.base()->FindByMessageId(ArticleId(header));
  if (!known) return false;
  std::optional<NewsSpool::Filed> filed;
  // An article known by its header alone is completed when a body arrives, under the number it
  // has. One that brings nothing new is a duplicate.
  if (!(known->flags & kArticleFiled)) {
    filed = spool.FileArticle(
        {&header, {.header = article.lines, .has_empty_line = has_body, .body = &article.body}, has_body});
  } else if (known->flags & kArticleHasBody || !has_body) {
    filed = NewsSpool::Filed{.was_known = true};
  } else {
    filed = spool.CompleteArticle(known->number, {.body = &article.body});
  }
  if (!filed) return false;
  if (filed->was_known) {
    ++outcome.duplicates;
  } else if (filed->message == 0) {
    ++outcome.rejected;
  } else {
    ++outcome.added;
    if (filed->set != 0) outcome.fragments[filed->set] = *filed;
  }
  return true;
}

}  // namespace items
