/*
 * Runs a modal dialog over a private copy of a word list. The two static entry points gather the
 * words, from a dictionary's file or from the caller's set, and the constructor keeps one copy to
 * compare with and one to edit. The handlers change the edited copy and the list box together, so
 * that both hold the same words in the same order. OK writes a dictionary back through Rewrite,
 * while an ignore list is copied back by its entry point after the dialog has closed.
 */
#include "mailapp/editor/spelling/windows/custom_dictionary_dialog.h"

#include <iterator>

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "core/base/prompts.h"
#include "mailapp/editor/spelling/windows/choice_lists.h"
#include "mailapp/editor/spelling/windows/strings.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/alert_text.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using namespace layout;
using Dialog = CustomDictionaryDialog;

// A dictionary with exactly this many words still opens; one more word gives the alert instead.
constexpr std::size_t kMostWords = 32767;
constexpr int kWidth = 44, kButtonWidth = 10;

const DialogTable kTable{
    Dialog::kDialog,
    "",
    Row{Label{Dialog::kPath, ""}.Plain().Width(kWidth), Button{Dialog::kMove, "&Move"}.Width(kButtonWidth)},
    Label{"&New entry:"},
    Row{Edit{Dialog::kEntry}, Button{Dialog::kAdd, "&Add"}.Width(kButtonWidth)},
    Label{"&Contents:"},
    Row{List{Dialog::kWords}.Multiple().Lines(14), Column{Button{Dialog::kDelete, "&Delete"}.Width(kButtonWidth)}},
    Column{Row{Label{"&Language:"}, Combo{Dialog::kLanguage}.Sorted()}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

}  // namespace

bool Dialog::EditDictionary(HWND owner, DictionaryId id) {
  const CustomDictionary* const dictionary = GetCustomDictionaries().Find(id);
  const std::optional<DictionaryFile> content = dictionary ? ReadWords(dictionary->path) : std::nullopt;
  if (!content) return false;
  if (content->words.size() > kMostWords) {
    core::GetPrompts().Show({.icon = core::Alert::Icon::kInformation,
                             .title = LoadString(text::kEditDictionaryAlert),
                             .lines = {core::FormatRes(text::kDictionaryTooLarge, dictionary->path),
                                       LoadString(text::kEditDictionaryElsewhere)}});
    return false;
  }
  Dialog dialog(owner, id, *content);
  // The object outlives its window, so IsChanged can still compare here. A word that was added and
  // deleted again leaves both copies equal, and the result is false even after OK.
  return dialog.DoModal() == IDOK && dialog.IsChanged();
}

bool Dialog::EditIgnoreList(HWND owner, WordList& words) {
  // The language is only a filler: its combo box is disabled for this list, so IsChanged depends
  // on the words alone.
  Dialog dialog(owner, kNoDictionary, {kAnyLanguage, words});
  if (dialog.DoModal() != IDOK || !dialog.IsChanged()) return false;
  words = dialog.content_.words;
  return true;
}

CustomDictionaryDialog::CustomDictionaryDialog(HWND owner, DictionaryId id, const DictionaryFile& content)
    : XModalDialog(kDialog, owner), id_(id), read_(content), content_(content) {}

const MessageMap& Dialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnControl(kEntry, EN_CHANGE, &Dialog::UpdateButtons),
                                  OnControl(kWords, LBN_SELCHANGE, &Dialog::UpdateButtons),
                                  OnControl(kWords, LBN_DBLCLK, &Dialog::OnDelete),
                                  OnControl(kLanguage, CBN_SELCHANGE, &Dialog::OnLanguage),
                                  OnCommand(kAdd, &Dialog::OnAdd),
                                  OnCommand(kDelete, &Dialog::OnDelete),
                                  OnCommand(kMove, &Dialog::OnMove),
                              }};
  return map;
}

bool Dialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  const core::BusyCursor busy;
  const bool is_list = id_ == kNoDictionary;
  SetWindowText(LoadString(is_list ? text::kEditIgnoreList : text::kEditDictionary));
  ShowPath();
  // The list box isn't declared as sorted, so its rows follow the order of content_.words. OnAdd
  // counts on that.
  for (const std::string& word : content_.words) words_.AddString(word);
  FillLanguageList(language_, content_.language, LanguageOf::kDictionary);
  language_.EnableWindow(!is_list);
  if (is_list) ::ShowWindow(GetDlgItem(kMove), SW_HIDE);
  UpdateButtons();
  entry_.SetFocus();
  // False tells the dialog manager to keep the focus that was just set.
  return false;
}

void Dialog::ShowPath() {
  const HWND label = GetDlgItem(kPath);
  const CustomDictionary* const dictionary = GetCustomDictionaries().Find(id_);
  std::string path = dictionary ? dictionary->path : LoadString(text::kIgnoreList);
  const CClientDC dc(label);
  // A new DC holds the system font, so the dialog's own font must be selected for the measured
  // widths to match the label.
  const HFONT former = SelectObject(dc, GetFont());
  const auto fits = [&](const std::string& shown) {
    return GetTextExtent(dc, shown).cx <= ::GetClientRect(label).right;
  };
  // Stops when the text fits or can't be shortened further. In that case characters are cut off
  // the end below, down to one before the dots.
  while (!fits(path) && uikit::ShortenPathText(path)) {
  }
  if (!fits(path)) {
    while (path.size() > 1 && !fits(path + "...")) path.pop_back();
    path += "...";
  }
  SelectObject(dc, former);
  ::SetWindowText(label, path);
}

// The file has one word on a line.
std::string Dialog::NewEntry() {
  // Without a space, find gives npos and substr takes the whole text; "new york" gives "new".
  const std::string entry = entry_.GetCollapsedText();
  return entry.substr(0, entry.find(' '));
}

void Dialog::UpdateButtons() {
  if (!entry_.m_hWnd || !words_.m_hWnd) return;
  const std::string word = NewEntry();
  ::EnableWindow(GetDlgItem(kAdd), !word.empty() && !content_.words.contains(word));
  ::EnableWindow(GetDlgItem(kDelete), !words_.GetSelection().empty());
}

void Dialog::OnLanguage() { content_.language = SelectedId(language_, content_.language); }

void Dialog::OnAdd() {
  const auto [place, is_new] = content_.words.insert(NewEntry());
  // The number of words before the new one is its row. If "bee" lands between "ant" and "cat", the
  // distance is 1 and it pushes "cat" to row 2.
  if (is_new) words_.InsertString(int(std::distance(content_.words.begin(), place)), *place);
  words_.ShowString(*place);
  SendMessage(WM_NEXTDLGCTL, entry_.m_hWnd, true);
  UpdateButtons();
}

void Dialog::OnDelete() {
  const std::vector<int> selection = words_.GetSelection();
  // Goes backwards, since deleting a row moves up those behind it. With rows 2 and 5 selected,
  // deleting 2 first would turn 5 into 4.
  for (auto index = selection.rbegin(); index != selection.rend(); ++index) {
    content_.words.erase(words_.GetText(*index));
    words_.DeleteString(*index);
  }
  // Moves the focus before UpdateButtons disables Delete, as a disabled button with the focus
  // would leave the keyboard without a target.
  SendMessage(WM_NEXTDLGCTL, words_.m_hWnd, true);
  UpdateButtons();
}

void Dialog::OnMove() {
  CustomDictionaries& dictionaries = GetCustomDictionaries();
  // A copy, because the alert names the old path after MoveDictionary has worked on the entry.
  const CustomDictionary dictionary = *dictionaries.Find(id_);
  uikit::XFileDialog chooser(m_hWnd, LoadString(text::kMoveDictionary),
                             {.types = {uikit::kDictionaryFiles}, .save = true, .flags = kDictionarySaveFlags});
  if (chooser.Run({.name = dictionary.name(), .folder = dictionary.folder(), .is_whole_name = true}) ==
      uikit::FileChoice::kCancelled)
    return;
  if (!dictionaries.MoveDictionary(id_, chooser.GetPathName()))
    core::GetPrompts().Show(
        {.title = LoadString(text::kMoveDictionary),
         .lines = {core::FormatRes(text::kDictionaryNotMoved, dictionary.path, chooser.GetPathName())}});
  ShowPath();
}

void Dialog::OnOK() {
  // Enter behind a new word means OK, which must not lose the word.
  if (::IsWindowEnabled(GetDlgItem(kAdd))) OnAdd();
  // If Rewrite fails, the dialog stays open and the edits are kept. An unchanged dictionary isn't
  // written.
  if (id_ != kNoDictionary && IsChanged() && !GetCustomDictionaries().Rewrite(id_, content_)) return;
  XModalDialog::OnOK();
}

}  // namespace mailapp
