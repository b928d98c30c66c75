/*
 * Empties the user's waste basket and keeps its icon in step with whether anything lies there.
 * OnEmpty makes a first run over the whole basket, then, if the user agrees, further runs for the
 * mailboxes whose mirrored messages stayed behind. Each run ends with a notice to the lists.
 */
#include "mailapp/windows/boxes/doc_mail_del.h"

#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/pictures.h"
#include "mailapp/windows/boxes/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

bool ConfirmDeletingMirrored(const std::string& mailbox, std::size_t count) {
  const std::string question =
      core::FormatRes(count == 1 ? text::kOneMirroredMessage : text::kSeveralMirroredMessages, mailbox, count);
  return uikit::AlertChoiceId(0, MB_ICONINFORMATION, false, text::kDeletingMirroredTitle, question,
                              text::kDeleteAnywayButton, text::kDontDeleteButton) == uikit::kAlertFirst;
}

}  // namespace

DocMailDel::DocMailDel() : DocTray(kWasteBasketSection, kStandardName, TrayKind::kWasteBasket) {
  SetTitle(LoadString(text::kWasteBasketTitle));
  DocMailDel::RefreshState();
}

const MessageMap& DocMailDel::Messages() {
  static const MessageMap map{DocTray::Messages(), {OnCommand(command::kEmptyWasteBasket, &DocMailDel::OnEmpty)}};
  return map;
}

void DocMailDel::RefreshState() {
  const std::optional<unsigned> count = GetApp().mail().CountWasteBasket(GetApp().seat());
  // A failed count changes nothing. Going from 0 to 3 flips is_empty_ and sets the icon; going
  // from 3 to 5 does not.
  if (count && std::exchange(is_empty_, *count == 0) != (*count == 0)) SetFrameIcon();
}

HICON DocMailDel::FrameIcon() const { return LoadIcon(is_empty_ ? picture::kWasteEmpty : picture::kWasteFull); }

unsigned DocMailDel::OwnEmptyTextId(const CView&) const { return text::kWasteBasketEmpty; }

// Messages that are mirrored from a server stay, unless the user wants those of that mailbox gone too.
void DocMailDel::OnEmpty() {
  // Without a set the run takes the whole basket, with one just those messages. The notice goes
  // out before the result is looked at, so the lists also hear of a run that failed or was
  // cancelled.
  const auto empty = [](std::optional<std::set<std::uint32_t>> only) {
    auto emptied = GetApp().mail().EmptyWasteBasket(GetApp().seat(), std::move(only));
    NotifyItemsChanged({}, kWasteChanged | kMessageLeft);
    return emptied && !emptied->cancelled ? emptied : std::nullopt;
  };
  const auto emptied = empty(std::nullopt);
  if (!emptied || emptied->mirrored.empty() ||
      uikit::AlertBoxId(0, MB_OKCANCEL | MB_ICONINFORMATION, text::kMirrorModeTitle,
                        uikit::AlertRequest(text::kMirroredAreDeletedLater)) != IDOK)
    return;
  // A refusal goes on to the next mailbox; a confirmed run that fails or is cancelled ends the
  // loop.
  for (const auto& [mailbox, messages] : emptied->mirrored)
    if (ConfirmDeletingMirrored(mailbox, messages.size()) && !empty(std::set(messages.begin(), messages.end()))) break;
}

}  // namespace mailapp
