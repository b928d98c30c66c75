/*
 * Offers URLs in a dialog whose buttons store, launch or copy them. The constructor fills the
 * fields, and the buttons read the URLs back from the edit field, since the user may have changed
 * them. Save writes to the link file through writer_, and Launch starts a fetch command. URLs that
 * the program opens itself are only put aside in internal_urls_ by both; ShowSaveUrlDialog opens
 * them when DoModal has returned.
 */
#include "mailapp/display/links/save_url_dialog.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/profile_file.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/files/viewer.h"
#include "mailapp/display/links/link_file_writer.h"
#include "mailapp/display/links/open_url.h"
#include "mailapp/display/links/strings.h"
#include "mailapp/display/links/url_settings.h"
#include "mailapp/display/links/url_text.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/window/clipboard.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/dialogs/xstatic.h"

namespace mailapp {
namespace {

using Lines = std::vector<std::string>;

// The tests reach the URL field and the Launch button by these numbers.
enum : unsigned {
  kOneUrlDialog = 2660,
  kSeveralUrlsDialog = 2661,
  kUrls = 2662,
  kPrompt = 2663,
  kCopy = 2666,
  kFilePath = 2667,
  kLaunch = 2668,
};
constexpr int kFieldWidth = 64;
constexpr std::size_t kMostListed = 4;  // invalid lines in a warning

using namespace layout;
DialogTable MakeTable(unsigned number, std::string_view label, Edit urls) {
  return DialogTable{
      number,
      "Save URL",
      Row{Label{label}, std::move(urls).Width(kFieldWidth)},
      Row{Label{"&Note:"}, Edit{kPrompt}.Lines(3)},
      Row{Label{"URL file:"}, Label{kFilePath, ""}.Plain().Width(kFieldWidth).Lines(2)},
      Buttons{Button{IDOK, "&Save"}, Button{kLaunch, "&Launch"}, Button{kCopy, "&Copy"}, IDCANCEL},
  };
}
const DialogTable kOneUrl = MakeTable(kOneUrlDialog, "&URL:", Edit{kUrls});
// Urls takes each line for one URL, so a long one scrolls sideways instead of being wrapped.
const DialogTable kSeveralUrls =
    MakeTable(kSeveralUrlsDialog, "&URLs:", Edit{kUrls}.Lines(8).Style(ES_AUTOHSCROLL | WS_HSCROLL));

// Says where the links were found. The caller adds the links.
LinkBlock DescribeOrigin(const LinkOrigin& origin) {
  message::MessageHeader header;
  header.ParseHeaders(origin.header_lines);
  // Picks one of eight strings that must follow kFoundIn in this order: the subject counts 1, the
  // sender 2, the newsgroup 4. With subject and sender known, it is kFoundIn + 3.
  const unsigned known = !origin.subject.empty() + 2 * !origin.sender.empty() + 4 * !origin.newsgroup.empty();
  LinkBlock block;
  if (!origin.date.empty())  // a text that is being written has none
    block.prompt = {
        core::FormatRes(text::kFoundIn + known, origin.date, origin.subject, origin.sender, origin.newsgroup)};
  // Text and addresses are chosen by the same test, so that the name shown and the address
  // answered belong together.
  block.reply_text = origin.reply_to.empty() ? origin.sender : origin.reply_to;
  block.reply_addresses = origin.reply_to.empty() ? header.from : header.reply_to;
  block.reply_subject = "Re: " + header.subject;
  block.message_id = header.message_id;
  return block;
}

// The program opens it itself. It can't open a news URL that names an article.
bool IsInternal(std::string_view url) {
  // The search for "@" matches that of OpenNewsUrl, which would turn down an article.
  const UrlKind kind = ClassifyUrl(url);
  return kind == UrlKind::kMailto || (kind == UrlKind::kNews && url.find('@') == url.npos);
}

// What stands against saving them; nothing when they will do.
Lines FindFault(const Lines& urls) {
  // The order of the tests matters: a single bad URL is named even when it is the only one
  // entered, and the general message is left for several. Of six URLs with five bad ones, the
  // first three bad ones are listed, then "...".
  Lines invalid;
  std::ranges::copy_if(urls, std::back_inserter(invalid),
                       [](const std::string& url) { return url.find(':') == url.npos || !IsHarmlessUrl(url); });
  if (urls.empty()) return {LoadString(text::kNoUrlsToSave)};
  if (invalid.empty()) return {};
  if (invalid.size() == 1) return {core::FormatRes(text::kInvalidUrl, invalid[0])};
  if (invalid.size() == urls.size()) return {LoadString(text::kNoValidUrls)};
  if (invalid.size() > kMostListed) {
    invalid.resize(kMostListed);
    invalid.back() = "...";
  }
  invalid.insert(invalid.begin(), {LoadString(text::kInvalidUrls), ""});
  return invalid;
}

// block_ is described once, when the dialog opens. OnOK then puts in the URLs and the note as the
// user has left them.
class SaveUrlDialog : public uikit::XModalDialog {
 public:
  SaveUrlDialog(HWND owner, PartHost& host, UrlCount count, const Lines& urls)
      : XModalDialog(count == UrlCount::kOne ? kOneUrlDialog : kSeveralUrlsDialog, owner),
        block_(DescribeOrigin(host.GetLinkOrigin())),
        writer_(GetDisplayEnvironment().user_folder) {
    urls_.SetLines(urls, false);
    prompt_.SetLines(block_.prompt, false);
    file_path_.SetText(writer_.LinkFilePath());
  }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnControl(kUrls, EN_CHANGE, &SaveUrlDialog::UpdateButtons),
                                    OnCommand(kLaunch, &SaveUrlDialog::OnLaunch),
                                    OnCommand(kCopy, &SaveUrlDialog::OnCopy),
                                }};
    return map;
  }

  // Mail and news URLs are opened after the dialog, so that their windows come to the front.
  const Lines& internal_urls() const { return internal_urls_; }

 private:
  // The buttons don't exist before the dialog's window does, so their first update waits until
  // here.
  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    UpdateButtons();
    return true;
  }

  // Blank lines are skipped and the others trimmed, so a line end behind the last URL doesn't
  // count as another one.
  Lines Urls() {
    Lines urls;
    for (const std::string& line : urls_.GetLinesFromText())
      if (!core::Trim(line).empty()) urls.emplace_back(core::Trim(line));
    return urls;
  }

  // Empty unless there is exactly one.
  std::string SingleUrl() {
    const Lines urls = Urls();
    return urls.size() == 1 ? urls[0] : "";
  }

  // Without settings the defaults hold, which means no program of the user's and no fetching
  // offline. Without is_online the program counts as offline.
  static Lines FetchCommand(const std::string& url) {
    const DisplayEnvironment& program = GetDisplayEnvironment();
    return GetFetchCommand(program.settings ? UrlSettings::Load(*program.settings, program.user_folder) : UrlSettings(),
                           program.is_online && program.is_online(), url);
  }

  // Runs at each change of the field. With several URLs, or none, SingleUrl is empty, which turns
  // off Launch and Copy. A single URL that the program opens itself can't be saved, as there would
  // be nothing to write. Launch is also off when no command may or can fetch the URL now.
  void UpdateButtons() {
    const std::string url = SingleUrl();
    ::EnableWindow(GetDlgItem(IDOK), !IsInternal(url));
    ::EnableWindow(GetDlgItem(kLaunch), !url.empty() && (IsInternal(url) || !FetchCommand(url).empty()));
    ::EnableWindow(GetDlgItem(kCopy), !url.empty());
  }

  void OnOK() override {
    const Lines urls = Urls();
    if (Lines fault = FindFault(urls); !fault.empty()) {
      core::GetPrompts().Show({.title = LoadString(text::kSaveUrl), .lines = std::move(fault)});
      return;
    }
    Lines internal;
    // An attempt that failed to write may have left its URLs here.
    block_.urls.clear();
    for (const std::string& url : urls) (IsInternal(url) ? internal : block_.urls).push_back(url);
    block_.prompt = prompt_.GetLinesFromText();
    // When the file isn't written, the dialog stays open and nothing has been put aside to be
    // opened. With internal URLs alone the file isn't touched.
    if (!block_.urls.empty() && !writer_.Update(block_)) return;
    internal_urls_ = std::move(internal);
    EndDialog(IDOK);
  }

  void OnLaunch() {
    const std::string url = SingleUrl();
    // Programs may read one file URL in different ways, so a single path that holds a program is
    // enough to ask. This comes before anything is started, and any answer but Yes leaves the
    // dialog open.
    if (std::ranges::any_of(PathsOfFileUrl(url), HoldsProgram) && !AskToRunProgram()) return;
    if (IsInternal(url)) {
      internal_urls_ = {url};
    } else if (const Lines command = FetchCommand(url); !command.empty() && !RunFetchCommand(command)) {
      const core::Answer answer = AskAfterFailure(command);
      // OnOK and OnCopy decide themselves whether the dialog closes: OnOK keeps it open when the
      // URL is invalid or can't be written.
      if (answer == core::kFirstOwn) return OnOK();
      if (answer == core::kSecondOwn) return OnCopy();
    }
    // Nobody looks at this result. What is to be opened afterwards stands in internal_urls_ alone.
    EndDialog(IDCANCEL);
  }

  // No is the default button, so pressing Enter in haste doesn't run the program.
  static bool AskToRunProgram() {
    return core::GetPrompts().Show({.icon = core::Alert::Icon::kQuestion,
                                    .title = LoadString(text::kFetchUrl),
                                    .lines = {LoadString(text::kLinkedProgramWarning)},
                                    .buttons = core::Alert::Buttons::kYesNo,
                                    .second_is_default = true}) == core::kYes;
  }

  static core::Answer AskAfterFailure(const Lines& command) {
    std::string line;
    // Joined for reading only. The command that runs stays a list of arguments.
    for (const std::string& argument : command) line += (line.empty() ? "" : " ") + argument;
    return core::GetPrompts().Show(
        {.icon = core::Alert::Icon::kQuestion,
         .title = LoadString(text::kFetchUrl),
         .lines = {LoadString(text::kFetchFailed), line, "", LoadString(text::kSaveOrCopyInstead)},
         .buttons = core::Alert::Buttons::kOwn,
         .own_buttons = {LoadString(text::kSaveUrlButton), LoadString(text::kCopyUrlButton),
                         LoadString(text::kCancelUrlAction)}});
  }

  void OnCopy() {
    // When the clipboard can't be opened the dialog stays, so the user can try again. Once opened,
    // it must be closed, or no other program could use it.
    if (!OpenClipboard(m_hWnd)) return;
    EmptyClipboard();
    SetClipboardData(CF_TEXT, SingleUrl() + "\r\n");
    CloseClipboard();
    EndDialog(IDCANCEL);
  }

  LinkBlock block_;
  const LinkFileWriter writer_;
  Lines internal_urls_;
  uikit::XEdit urls_{*this, kUrls}, prompt_{*this, kPrompt};
  uikit::XStatic file_path_{*this, kFilePath};
};

}  // namespace

void ShowSaveUrlDialog(HWND owner, PartHost& host, UrlCount count, Lines urls, const Lines& selected_texts) {
  // The user can correct the selected texts before saving; just the first is turned into a URL.
  if (urls.empty() && !selected_texts.empty()) {
    urls = selected_texts;
    urls[0] = GuessUrl(urls[0]);
  }
  SaveUrlDialog dialog(owner, host, count, urls);
  dialog.DoModal();
  // Empty after Cancel. The answer of OpenNewsUrl can be ignored because IsInternal lets no URL
  // with "@" into this list.
  for (const std::string& url : dialog.internal_urls()) {
    if (ClassifyUrl(url) == UrlKind::kMailto)
      OpenMailtoUrl(host, AfterScheme(url));
    else
      std::ignore = OpenNewsUrl(host, AfterScheme(url));
  }
}

}  // namespace mailapp
