// The window that shows a player's nickname and resume, with a button for each of the actions that it is given. It
// reports the action under the id that it is given. It can always be closed, and others than the user can be paged.
//
//   factory_ = std::make_unique<CIFPlayerDetailsSvrFactory>();
//   chained_child_ = &factory_->CreateObject(this, kIdChatPlayerDetails, visitors_, name, kIgnorePlayer);
//   chained_child_->Create();
//
// Deleting the factory destroys the window, and clears the parent's chained child.
#pragma once

#include <memory>

#include "games/client/dialogs/ts_dialog.h"
#include "games/client/objects/user.h"

namespace games {

enum PlayerAction : unsigned {
  kAcceptPlayer = 1,
  kRejectPlayer = 2,
  kIgnorePlayer = 4,  // toggles the user's flag
  kClosePlayerDetails = 8,
  kRemovePlayer = 16,
};

class CIFPlayerDetails : public CTSDialog {
 public:
  static constexpr unsigned kResumeBox = 99;
  static constexpr unsigned kFirstButton = 100;  // A button's id is this and its action.
  static constexpr unsigned kPageButton = 98;

 protected:
  using CTSDialog::CTSDialog;
};

class CIFPlayerDetailsSvrFactory {
 public:
  // `actions` are PlayerAction bits. Without a list of users there is no ignoring.
  CIFPlayerDetails& CreateObject(CWnd* parent, CTSDIALOG_ID id, std::string_view nickname, unsigned actions);
  // The user is looked up only when the flag is needed, so the list may change meanwhile. It must outlive the window.
  CIFPlayerDetails& CreateObject(CWnd* parent, CTSDIALOG_ID id, CTSUserArray& users, std::string_view nickname,
                                 unsigned actions);

 private:
  std::unique_ptr<CIFPlayerDetails> window_;
};

}  // namespace games
