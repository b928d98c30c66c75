// A letter of the user's own, or an article, that is taken out of the out tray to be edited again.
//
// It leaves the out tray in the same transaction that saves the writer's text. So wherever the program ends, the letter
// either still waits to be sent or comes back as an unsent edit. duvariv may go on sending it until then.
#pragma once

#include <optional>
#include <vector>

#include "items/offline_mail_base.h"

namespace mailapp {

class DocWText;

class Withdrawal {
 public:
  explicit Withdrawal(std::vector<items::MessageItem> sections);  // One, unless it was posted in several.

  // Whether it can be taken back. Otherwise the user has been told why not.
  [[nodiscard]] bool CanBegin() const;
  const std::optional<items::OfflineMailBase::Recipients>& recipients() const { return recipients_; }
  // Takes it back for a writer whose window is open. After a failure the letter still waits, and the window is closed.
  [[nodiscard]] bool Finish(DocWText& writer);
  // It has reached further recipients since this object was made, so the user must be asked again who gets it.
  bool is_outdated() const { return is_outdated_; }

 private:
  using MoveResult = items::OfflineMailBase::MoveResult;

  std::optional<items::OfflineMailBase::Recipients> ReadRecipients() const;
  MoveResult Move(DocWText& writer);
  void Report(MoveResult why) const;

  std::vector<items::MessageItem> sections_;
  std::optional<items::OfflineMailBase::Recipients> recipients_;
  bool is_outdated_ = false;
};

}  // namespace mailapp
