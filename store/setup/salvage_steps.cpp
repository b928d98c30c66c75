/*
 * Decides whether a rebuild may go on when files are in use, missing or partly unreadable.
 * PrepareSpool tests the spool and tells the caller to use it, go on without it or stop.
 * CountMissingTexts and MayLeaveOutUnread deal with messages whose texts or records can't be had.
 * Failures are shown to the user at once, and whatever would leave something out needs a Yes.
 */
#include "store/setup/salvage_steps.h"

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/file/file_errors.h"
#include "core/file/path_names.h"
#include "platform/base/resources.h"
#include "store/records/text_key.h"
#include "store/setup/strings.h"

namespace store {
namespace {

// The answer is No unless the user chooses otherwise.
bool Ask(unsigned title, std::vector<std::string> lines) {
  return GetPrompts().Show({.icon = Alert::Icon::kQuestion,
                            .title = LoadString(title),
                            .lines = std::move(lines),
                            .buttons = Alert::Buttons::kYesNo,
                            .second_is_default = true}) == kYes;
}

}  // namespace

SpoolState PrepareSpool(const std::string& path, const std::string& base, RecordEngine& engine) {
  const auto fail = [&](unsigned reason) {
    static_cast<void>(ReportSalvageFailure(path, reason));
    return SpoolState::kFailed;
  };
  // Opening with no sharing fails while anybody else has the file open. A spool that isn't found
  // passes here, since the second opening below sorts that out.
  XFile probe;
  DWORD error = 0;
  if (!probe.Open(path, GENERIC_READ, 0, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error) && !IsNotFoundError(error))
    return fail(error == ERROR_SHARING_VIOLATION ? text::kSalvageNeedsFiles : text::kSpoolUnreadable);
  // The probe shares the file with nobody, so it has to let go before IndexedFile opens the same
  // path.
  probe.Abort();

  IndexedFile spool(engine);
  bool not_found = false;
  // This opening is only a test, so the spool is abandoned again at once.
  if (spool.Open(path, 0, kSalvageFlags, 0, &not_found)) return spool.Abandon(), SpoolState::kReady;
  if (!not_found) return fail(text::kSpoolUnreadable);
  // With neither spool nor base there is nothing to rebuild from, so the user isn't asked.
  if (!PathExists(base)) return fail(text::kNoSpoolToSalvage);
  const bool goes_on =
      Ask(text::kSpoolMissingTitle, {path, LoadString(text::kNoSpoolToSalvage), LoadString(text::kSpoolMayReturn), "",
                                     LoadString(text::kRebuildWithoutSpool)});
  return goes_on ? SpoolState::kGoOnWithout : SpoolState::kFailed;
}

// Counts messages, not keys: with keys for messages 4, 4 and 7 and only 7 in `found`, the result
// is 1.
unsigned CountMissingTexts(BaseFile& base, const std::set<std::uint32_t>& found) {
  std::set<std::uint32_t> missing;
  TextKey key;
  for (Found at = key.Seek(base, kTextIndex); at == Found::kFound; at = key.Next(base, kTextIndex))
    if (!found.contains(key.message())) missing.insert(key.message());
  return static_cast<unsigned>(missing.size());
}

// A journal that can be read goes when the file is opened.
bool HasUnread(const IndexedFile& file) {
  const std::string path = file.GetFilePath();
  // An empty path has no journal to look for, so then only HasLost decides.
  return file.HasLost() || (!path.empty() && PathExists(UndoJournal::PathFor(path)));
}

bool AskToLeaveOutUnread(const std::string& path, const std::string& left) {
  return Ask(text::kUnreadTitle, {path, LoadString(text::kHasUnread), left, LoadString(text::kSpoolMayReturn), "",
                                  LoadString(text::kRebuildWithoutUnread)});
}

// True without a question if nothing is unread. If both files have gaps, the user is asked once,
// and the spool is the one named.
bool MayLeaveOutUnread(const IndexedFile& spool, bool has_unread_texts, const IndexedFile& base, unsigned kept,
                       unsigned lost) {
  const bool is_spool = has_unread_texts || HasUnread(spool);
  return (!is_spool && !HasUnread(base)) ||
         AskToLeaveOutUnread((is_spool ? spool : base).GetFilePath(), FormatRes(text::kMessagesLeft, kept, lost));
}

// Always returns false, so that a caller can report and fail in one statement.
bool ReportSalvageFailure(const std::string& path, unsigned reason) {
  GetPrompts().Show({.title = LoadString(text::kSalvageFailedTitle), .lines = {path, LoadString(reason)}});
  return false;
}

}  // namespace store
