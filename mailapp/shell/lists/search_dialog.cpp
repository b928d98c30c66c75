/*
 * Lets the user choose what to search for and writes the choice into the caller's
 * ListSearchOptions. One class serves messages and articles, with two dialog tables built from the
 * same layout. OnInitDialog fills the controls from the options, UpdateControls keeps the buttons
 * in step with them, and OnSearch stores everything and ends the dialog with the id of the button.
 * Any other way out leaves the options as they were.
 */
#include "mailapp/shell/lists/search_dialog.h"

namespace mailapp {
namespace {

using enum SearchDialog::Control;
using In = items::ItemSearch::In;

constexpr unsigned kSearchMessagesDialog = 2580, kSearchArticlesDialog = 2581;

struct Captions {
  std::string_view prompt, all, selected, from_here, unread, in_text;
};

layout::Column Contents(const Captions& captions) {
  using namespace layout;
  return {
      Row{Label{captions.prompt}, Edit{kText}},
      Row{Group{"Search", Radio{kAllItems, captions.all}, Radio{kSelectedItems, captions.selected},
                Radio{kFromHere, captions.from_here}, Check{kUnreadOnly, captions.unread}},
          Group{"Look", Radio{kBySubject, "by &Subject"}, Radio{kByAuthor, "by &Author"},
                Radio{kInText, captions.in_text}, Check{kWithHeaders, "Hea&ders as well"}}},
      Check{kWholeWord, "Match &Whole Word only"},
      Check{kMatchCase, "Match &Case"},
  };
}

layout::Buttons Answers() {
  return {layout::Button{kSearchFirst, "Search &First"}, layout::Button{kSearchNext, "Search &Next"}, IDCANCEL,
          ID_HELP};
}

const DialogTable kSearchMessages{kSearchMessagesDialog, "Search messages",
                                  Contents({"Sea&rch for:", "A&ll messages", "S&elected messages",
                                            "&Messages from here on", "&Unread messages only", "in message &text"}),
                                  Answers()};
// The prompt's access key is O here but R for messages, because R already belongs to "Articles
// from here on". Within each table the keys of these captions are all different.
const DialogTable kSearchArticles{kSearchArticlesDialog, "Search articles",
                                  Contents({"Search f&or:", "A&ll articles", "S&elected articles",
                                            "A&rticles from here on", "&Unread articles only", "in article &text"}),
                                  Answers()};

}  // namespace

// The range from kAllItems to kInText takes in both radio groups, and kUnreadOnly between them.
// The check boxes after it need no handler, since no control's state depends on them.
const MessageMap& SearchDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnControl(kText, EN_CHANGE, &SearchDialog::UpdateControls),
                                  OnCommandRange(kAllItems, kInText, &SearchDialog::UpdateControls),
                                  OnCommandRange(kSearchFirst, kSearchNext, &SearchDialog::OnSearch),
                              }};
  return map;
}

SearchDialog::SearchDialog(HWND owner, ListSearchOptions& options, const Situation& situation)
    : XModalDialog(situation.is_news ? kSearchArticlesDialog : kSearchMessagesDialog, owner),
      options_(options),
      situation_(situation) {}

bool SearchDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  // A remembered "from here on" has no starting point without a single selection, and its button
  // is disabled below, so the dialog falls back to all items.
  const bool lacks_start = options_.scope == SearchScope::kFromHere && !situation_.has_single_selection;
  scope_.SetValue(int(lacks_start ? SearchScope::kAll : options_.scope));
  search_by_.SetValue(int(options_.match.in));
  unread_only_.SetCheck(options_.unread_only);
  with_headers_.SetCheck(options_.match.with_header);
  whole_word_.SetCheck(options_.match.whole_word);
  match_case_.SetCheck(options_.match.match_case);
  text_.SetText(options_.match.text);
  ::EnableWindow(GetDlgItem(kFromHere), situation_.has_single_selection);
  UpdateControls();
  // By the rule for WM_INITDIALOG, true lets Windows set the focus, and false says that it has
  // been set here.
  if (!CanGoOn()) return true;
  ::SetFocus(GetDlgItem(kSearchNext));
  return false;
}

bool SearchDialog::CanGoOn() {
  // An empty optional equals no scope, so this is false when no search is under way. Only the
  // scope has to match: a changed text or check box doesn't rule out going on, but an empty text
  // does.
  return situation_.under_way == SearchScope(scope_.GetValue()) && !text_.GetText().empty();
}

void SearchDialog::UpdateControls() {
  ::EnableWindow(GetDlgItem(kSearchFirst), !text_.GetText().empty());
  ::EnableWindow(GetDlgItem(kSearchNext), CanGoOn());
  ::EnableWindow(GetDlgItem(kWithHeaders), In(search_by_.GetValue()) == In::kText);
  // Moves the default button as well, so that Enter does the same as OnOK().
  SendMessage(DM_SETDEFID, CanGoOn() ? kSearchNext : kSearchFirst);
}

void SearchDialog::OnSearch(UINT button) {
  // OnOK() comes here without asking whether a button is enabled, so the text is tested again.
  if (text_.GetText().empty()) return;
  // Replaces all the options at once. The headers box is read even while disabled, so its tick is
  // remembered during a search by subject or author.
  options_ = {.scope = SearchScope(scope_.GetValue()),
              .unread_only = unread_only_.GetCheck() != 0,
              .match = {.in = In(search_by_.GetValue()),
                        .text = text_.GetText(),
                        .match_case = match_case_.GetCheck() != 0,
                        .whole_word = whole_word_.GetCheck() != 0,
                        .with_header = with_headers_.GetCheck() != 0}};
  EndDialog(button);
}

}  // namespace mailapp
