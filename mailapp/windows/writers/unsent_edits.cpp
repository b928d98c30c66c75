/*
 * Saves the texts of open writers to the mail store and brings them back in a later session.
 * AutoSave does so on a timer while the user works. At the end StoreWriters saves them all;
 * CloseStoredWriters checks nothing itself, so it belongs after a StoreWriters that returned true.
 * ReopenWriters goes through the stored records and builds a writer from each that the user keeps.
 */
#include "mailapp/windows/writers/unsent_edits.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/noted_alerts.h"
#include "mailapp/display/compose/part_list_builder.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/writers/strings.h"
#include "mailapp/windows/writers/writer_window.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/modal_notice.h"

namespace mailapp {
namespace {

struct SaveRule {
  DWORD idle;
  std::size_t changes;
  DWORD waiting;
};
// One rule is enough. 251 changes are due after any idle time, 81 after more than 500 ms, and a
// single one only if 30 seconds have also passed since all was saved.
constexpr SaveRule kSaveRules[] = {{0, 250, 0}, {500, 80, 0}, {500, 0, 30'000}};
constexpr DWORD kRestFactor = 20, kLongestRest = 60'000, kPauseInTyping = 2000;

// Section and name must both match. If that place is gone, the default box stands in for it.
DocStand& FindOrigin(const ComposeValues& values) {
  for (DocStand* place : GetApp().Documents<DocStand>())
    if (place->section() == values.origin_section && place->name() == values.origin_entry) return *place;
  return *GetApp().default_box();
}

// Each failure leaves the stored record alone, so the caller can still ask what is to become of
// it.
bool RestoreEdit(std::uint32_t record) {
  message::ChunkList stream;
  if (GetApp().mail().GetSeatText(record, stream) != store::Found::kFound) return false;
  message::ChunkReader reader(stream);
  PartListBuilder builder(reader);
  if (!builder.ReadAll()) return false;
  const ComposeValues& values = builder.values();
  const auto type = DocRText::Type(values.document_kind);
  // The number comes from the store, so it is checked before a writer is made. The range relies on
  // the order of the enumerators.
  if (type < DocRText::Type::kNew || type > DocRText::Type::kForwardingUnchanged) return false;
  auto writer = MakeWriter(values.is_news ? DocRText::Kind::kNews : DocRText::Kind::kMail, type, FindOrigin(values));
  return writer->Restore(builder, record) && OpenWriterWindow(std::move(writer));
}

enum class EditChoice { kKeep, kDelete, kStop };

EditChoice AskAboutEdit(unsigned number) {
  const core::Answer answer =
      AskChoice(text::kRestoreEditQuestionTitle, core::FormatRes(text::kRestoreEditQuestion, number),
                {text::kRestoreEditButton, text::kDeleteEditButton});
  // Any answer but the two buttons stops, so nothing is deleted without a clear choice.
  return answer == core::kFirstOwn    ? EditChoice::kKeep
         : answer == core::kSecondOwn ? EditChoice::kDelete
                                      : EditChoice::kStop;
}

}  // namespace

// ---- While the user pauses

bool IsSaveDue(DWORD idle, std::size_t changes, DWORD waiting) {
  return std::ranges::any_of(kSaveRules, [&](const SaveRule& rule) {
    return idle > rule.idle && changes > rule.changes && waiting >= rule.waiting;
  });
}

// The wait counts from here, not from tick 0, which would make the first change look long overdue.
AutoSave::AutoSave() : all_saved_at_(GetTickCount()) {
  timer_.Start(0, [this] { Run(GetApp().GetIdleTime(), GetTickCount()); });
}

void AutoSave::Run(DWORD idle, DWORD now) {
  // A long operation serves the timer too. What is saved in its midst could be undone with it, and a box would halt it.
  if (uikit::GetBusyNoticeWindow()) return;
  // The list is emptied before the first box opens, because the timer runs on under it and would
  // show the same failures again.
  if (idle >= kPauseInTyping)
    for (const core::Alert& failure : std::exchange(failures_, {})) core::GetPrompts().Show(failure);

  const std::vector<DocWText*> writers = GetApp().Documents<DocWText>();
  std::size_t changes = 0;
  // The largest count decides, not the sum: five writers with 60 changes each count as 60.
  for (const DocWText* writer : writers) changes = std::max(changes, writer->UnsavedChanges());
  if (changes == 0) all_saved_at_ = now;
  // Differences of DWORDs stay right when the tick count wraps to 0 after about 49.7 days.
  if (now - tried_at_ < rest_ || !IsSaveDue(idle, changes, now - all_saved_at_)) return;

  const DWORD begun = GetTickCount();
  bool are_saved = true;
  const core::NotedAlerts noted;  // A box would take what somebody is typing.
  for (DocWText* writer : writers) {
    // One that doesn't fit on the disk must not keep the others from being saved. They may close under a question.
    const std::vector<DocWText*> open = GetApp().Documents<DocWText>();
    if (std::ranges::find(open, writer) == open.end() || writer->UnsavedChanges() == 0) continue;
    const DocRText::Hold hold(*writer);
    // SaveEdit stands first, so an earlier failure doesn't skip it.
    are_saved = writer->SaveEdit() && are_saved;
  }
  const DWORD duration = GetTickCount() - begun;
  if (are_saved) all_saved_at_ = now;
  failures_ = noted.alerts();
  // With a large enclosed file, saving makes the user wait. Each failure is told to him.
  tried_at_ = now + duration;
  // The rest is 20 times what saving took: 200 ms give 4 seconds, and from 3 seconds on it is a
  // minute. A failure always waits the full minute.
  rest_ = are_saved ? std::min(duration * kRestFactor, kLongestRest) : kLongestRest;
}

// ---- From one session to the next

bool StoreWriters() {
  // Remembers the first writer that couldn't be saved, but still saves those after it.
  DocWText* left = nullptr;
  for (DocWText* writer : GetApp().Documents<DocWText>()) {
    const bool is_saved = !writer->IsPosting() && writer->SaveEdit();
    if (!is_saved && !left) left = writer;
  }
  if (!left) return true;
  left->BringToFront();
  const unsigned reason = left->IsPosting() ? text::kStillPosting : text::kFailedToSaveEdit;
  WarnUser(text::kSaveEditTitle, core::FormatRes(reason, left->GetTitle()));
  return false;
}

void CloseStoredWriters() {
  for (DocWText* writer : GetApp().Documents<DocWText>()) writer->CloseKeepingEdit();
}

void ReopenWriters() {
  items::OfflineMailBase& mail = GetApp().mail();
  unsigned number = 1;
  // 0 is both the start and the sign of the end. The search goes on from the last number, even if
  // that record was just deleted.
  for (std::uint32_t record = 0; (record = mail.NextSeatText(record).value_or(0)) != 0;) {
    EditChoice choice = GetApp().frame().AsksBeforeRestoring() ? AskAboutEdit(number) : EditChoice::kKeep;
    if (choice == EditChoice::kKeep && !RestoreEdit(record)) {
      // Only the user may give it up. Otherwise the next session tries again.
      WarnUser(text::kRestoreEditTitle, LoadString(text::kFailedToRestore));
      choice = AskAboutEdit(number);
    }
    // This record and all later ones stay stored for another session.
    if (choice == EditChoice::kStop) return;
    if (choice == EditChoice::kDelete)
      static_cast<void>(mail.DropSeatText(record));
    else
      ++number;
  }
}

}  // namespace mailapp
