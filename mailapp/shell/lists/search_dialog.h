// Asks what to search the messages or articles of a list for.
#pragma once

#include <optional>

#include "items/stored_item.h"
#include "mailapp/shell/lists/item_list_view.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

struct ListSearchOptions {
  SearchScope scope = SearchScope::kAll;
  bool unread_only = false;
  items::ItemSearch match{.with_header = false};
};

class SearchDialog : public uikit::XModalDialog {
 public:
  enum Control : unsigned {
    kText = 2582,
    kAllItems = 2583,
    kFromHere = 2584,
    kSelectedItems = 2585,
    kUnreadOnly = 2586,
    kBySubject = 2587,
    kByAuthor = 2588,
    kInText = 2589,
    kWithHeaders = 2590,
    kWholeWord = 2591,
    kMatchCase = 2592,
    kSearchFirst = 2593,  // These two end the dialog, and have then changed the options.
    kSearchNext = 2594,
  };

  struct Situation {
    bool is_news = false;
    bool has_single_selection = false;
    std::optional<SearchScope> under_way;  // the scope of a search that can go on
  };
  SearchDialog(HWND owner, ListSearchOptions& options, const Situation& situation);

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnOK() override { OnSearch(CanGoOn() ? kSearchNext : kSearchFirst); }
  bool CanGoOn();
  void UpdateControls();
  void OnSearch(UINT button);

  ListSearchOptions& options_;
  const Situation situation_;
  uikit::XEdit text_{*this, kText};
  uikit::XRadioButton scope_{*this, kAllItems}, search_by_{*this, kBySubject};
  uikit::XCheckBox unread_only_{*this, kUnreadOnly}, with_headers_{*this, kWithHeaders};
  uikit::XCheckBox whole_word_{*this, kWholeWord}, match_case_{*this, kMatchCase};
};

}  // namespace mailapp
