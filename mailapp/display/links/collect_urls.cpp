/*
 * Walks through the records of a text and joins link objects and the characters behind them into
 * whole URLs. A collector made from a marker starts with that URL open and stops as soon as it is
 * finished; one made without a marker takes in the whole range and also gathers what can be read
 * there. Text goes through AddRun, all else through AddCode and AddLink, and they share the open
 * URL. At a line end the decision whether that URL goes on is put off until the next record is
 * seen.
 */
#include "mailapp/display/links/collect_urls.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "core/base/busy_cursor.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "mailapp/display/links/link_part.h"
#include "mailapp/display/links/save_url_dialog.h"
#include "mailapp/display/links/strings.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr std::string_view kPunctuation = ".:;),\"'";  // at the end of a URL it belongs to the sentence

class UrlCollector {
 public:
  UrlCollector() = default;
  explicit UrlCollector(const LinkPart& marker) : is_single_(true) {
    Open(marker.GetText().text, marker.IsBracketed());
  }

  CollectedUrls Walk(const TextModel& text, TextRange range) {
    std::string run;  // which may come in several records
    for (auto record = text.Records(range); !record.AtEnd() && !IsDone(); ++record) {
      if (record->is_text()) {
        run += record->text;
        // A scheme may be split between records, so the run is gathered up to the next code before
        // it is searched. A single URL is open already and takes each record at once, which lets
        // the walk stop early.
        if (!is_single_) continue;
      }
      if (!run.empty()) AddRun(std::exchange(run, {}));
      if (!record->is_text() && !IsDone()) AddCode(*record);
    }
    if (!run.empty()) AddRun(run);
    // FinishUrl empties url_, so the next line adds only a URL that the range cut off within a
    // line.
    if (at_line_end_) FinishUrl();
    if (!url_.empty()) found_.urls.push_back(url_);
    FinishText();
    return std::move(found_);
  }

 private:
  // For a single URL, an empty url_ means finished, since the constructor opened it.
  bool IsDone() const { return is_single_ && url_.empty(); }

  void Open(std::string_view start, bool is_bracketed) {
    url_ = start;
    is_bracketed_ = is_bracketed;
  }

  void FinishUrl() {
    at_line_end_ = false;
    if (!is_bracketed_) url_.erase(url_.find_last_not_of(kPunctuation) + 1);
    if (!url_.empty()) found_.urls.push_back(std::exchange(url_, {}));
  }

  void FinishText() {
    if (!core::Trim(visible_).empty()) found_.texts.push_back(visible_);
    visible_.clear();
  }

  void AddRun(std::string_view run) {
    visible_ += run;
    if (at_line_end_ && is_single_ && !is_bracketed_) return FinishUrl();
    if (at_line_end_) {
      run.remove_prefix(std::min(run.find_first_not_of(' '), run.size()));
      const std::optional<UrlPrefix> next = FindUrl(run);
      if (next && next->start == 0) FinishUrl();
      at_line_end_ = false;
    }
    while (!run.empty() && !IsDone()) {
      if (url_.empty()) {
        const std::optional<UrlPrefix> prefix = FindUrl(run);
        if (!prefix) return;
        Open(run.substr(prefix->start, prefix->length), prefix->is_bracketed);
        run.remove_prefix(prefix->start + prefix->length);
      }
      const auto length = std::size_t(std::ranges::find_if_not(run, IsUrlChar) - run.begin());
      url_ += run.substr(0, length);
      run.remove_prefix(length);
      // A character that can't be in a URL ends it. When the run is used up instead, the URL stays
      // open, as a marker or the next line may continue it.
      if (!run.empty()) FinishUrl();
    }
  }

  void AddCode(const TextRecord& record) {
    if (const auto* link = dynamic_cast<const LinkPart*>(record.object)) return AddLink(*link);
    // Only the first line end is waited on; a second one, after an empty line, finishes the URL.
    // No space goes into the visible text here, so a broken URL stays in one piece there too.
    if (record.type == RecordType::kLineEnd && !url_.empty() && !at_line_end_) {
      at_line_end_ = true;
      return;
    }
    FinishUrl();
    if (record.object || record.type == RecordType::kPageBreak) return FinishText();
    const bool is_shown = record.type == RecordType::kQuoteMark ||
                          (record.type == RecordType::kLiteral && static_cast<unsigned char>(record.text[0]) >= 0x80);
    visible_ += is_shown ? record.text[0] : ' ';
  }

  // A marker may stand within another URL, as the target of a redirection does.
  void AddLink(const LinkPart& link) {
    // The words of one explicit link are separate objects with the same target. Only the first of
    // them adds it.
    const LinkPart* const last = std::exchange(last_, &link);
    if (last && link.BelongsTo(*last)) return;
    if (at_line_end_ || link.IsExplicit()) FinishUrl();
    if (is_single_ && url_.empty()) return;
    // An explicit link adds its target to the visible text too, not the words that it shows. For
    // an anchor the target is empty, and no URL results.
    const std::string piece = link.IsExplicit() ? link.GetTarget() : link.GetText().text;
    visible_ += piece;
    if (url_.empty())
      Open(piece, link.IsBracketed() || link.IsExplicit());
    else
      url_ += piece;
    if (link.IsExplicit()) FinishUrl();
  }

  const bool is_single_ = false;
  CollectedUrls found_;
  std::string url_, visible_;
  bool is_bracketed_ = false;
  bool at_line_end_ = false;  // of a line that the open URL reaches
  const LinkPart* last_ = nullptr;
};

// Each one once. A link that leads nowhere outside the message is none.
std::vector<std::string> UrlsOfLinks(const TextModel& text) {
  const core::BusyCursor busy;
  std::vector<std::string> urls;
  std::unordered_set<std::string> seen;
  // The set gets a copy of the URL before it is moved, and the order of first appearance is kept.
  // A relative target such as "b.htm" has no colon and is left out.
  for (std::string& url : UrlCollector().Walk(text, kWholeText).urls)
    if (url.find(':') != url.npos && seen.insert(url).second) urls.push_back(std::move(url));
  return urls;
}

}  // namespace

std::string ContinueUrl(const TextModel& text, const LinkPart& marker) {
  // The marker takes up one position, and its own text is already in the collector, so the walk
  // begins right behind it.
  const CollectedUrls found = UrlCollector(marker).Walk(text, {marker.offset() + 1, kTextEnd});
  return found.urls.empty() ? "" : found.urls.front();
}

CollectedUrls CollectUrls(const TextModel& text, TextRange range) { return UrlCollector().Walk(text, range); }

void RequestUrls(const PartContext& context, const TextModel& text, TextRange selection) {
  // With a selection the dialog opens even if no URL was found in it; the message is only for a
  // text without links.
  CollectedUrls found = selection.empty() ? CollectedUrls{UrlsOfLinks(text), {}} : CollectUrls(text, selection);
  if (selection.empty() && found.urls.empty())
    core::GetPrompts().Show({.title = LoadString(text::kRequestUrl), .lines = {LoadString(text::kNoUrlsPresent)}});
  else
    ShowSaveUrlDialog(context.owner(), context.host, UrlCount::kSeveral, std::move(found.urls), found.texts);
}

}  // namespace mailapp
