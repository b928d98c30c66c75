// The dialogs, alerts and boxes of the gallery.
#include "samples/gallery/kit_gallery_dialogs.h"

#include "core/base/text.h"
#include "platform/base/clock.h"
#include "platform/dialogs/dialog_table.h"
#include "testkit/name_list.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/fault_dialog.h"
#include "uikit/dialogs/list_edit_field.h"
#include "uikit/dialogs/progress_box.h"
#include "uikit/dialogs/strings.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/draw/strings.h"
#include "uikit/lists/entry_list_box.h"
#include "uikit/lists/letter_bar.h"
#include "uikit/lists/mouse_options_dialog.h"
#include "uikit/lists/text_view_edit.h"
#include "uikit/lists/track_list_box.h"
#include "uikit/mdi/pictures.h"
#include "uikit/mdi/wizard_sheet.h"
#include "uikit/mdi/xproperty_sheet.h"
#include "uikit/settings/about_box.h"
#include "uikit/settings/color_dialog.h"
#include "uikit/settings/date_page.h"
#include "uikit/settings/name_dialog.h"
#include "uikit/settings/path_dialog.h"
#include "uikit/settings/strings.h"
#include "uikit/settings/tips.h"
#include "uikit/views/xfile_dialog.h"

namespace gallery {
namespace {

// The controls of all dialogs.
enum : unsigned {
  // An id has to be unique only within its own dialog. kTo comes out as 310, which is also the
  // number of the check box in kFields, but the two never share a window. The three radio buttons
  // must stay next to each other in this order.
  kName = 301,
  kServerName,
  kDays,
  kUnit,
  kDescription,
  kAddress,
  kAnnounceAtOnce,
  kAnnounceDaily,
  kAnnounceNever,
  kTo,
  kKnown,
  kToLabel,
  kKnownLabel,
  kGroupName,
  kGroupList,
  kFind,
  kFindNext,
  kLetters,
  kFolders,
  kBooks,
  kTipText
};

using namespace uikit;

// ---- A dialog with every bound control

const DialogTable kFields{
    100,
    "New mailing list",
    layout::Row{layout::Label{"&Name:"}, layout::Edit{kName}},
    layout::Row{layout::Label{"&Server:"}, layout::Combo{kServerName}.Editable()},
    layout::Row{layout::Label{"&Keep for:"}, layout::Edit{kDays}.Width(6), layout::Label{kUnit, "days"}},
    layout::Row{layout::Label{"&Description:"}, layout::Edit{kDescription}.Lines(4).Width(40)},
    layout::Row{layout::Label{"Address:"}, layout::Edit{kAddress}.ReadOnly()},
    layout::Group{"New messages", layout::Radio{kAnnounceAtOnce, "&Announce at once"},
                  layout::Radio{kAnnounceDaily, "A&nnounce daily"}, layout::Radio{kAnnounceNever, "D&on't announce"}},
    layout::Check{310, "S&how in the mail window"},
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

// The members tie themselves to their controls by id. Values can therefore be set in the
// constructor, long before there is a window to show them.
class Fields : public XModalDialog {
 public:
  // The number is that of the table kFields, and the other dialogs name their tables in the same
  // way. The base and the bound members are complete before the body fills them.
  explicit Fields(HWND owner) : XModalDialog(100, owner) {
    name_.SetText("Birds of the moor");
    days_.SetText("30");
    description_.SetLines({"Sightings, walks, and the yearly count.", "Please keep pictures small."});
    address_.SetText("birds@lists.example.com");
    unit_.SetText("days");
  }

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    // The servers go in only after the base class has set up the controls.
    for (const char* server : {"news.example.net", "lists.example.com"}) server_.AddRecent(server);
    return result;
  }
  void GetInvalidControl(InvalidField& invalid) override {
    name_.RequireText(invalid, text::kErrorTitle, text::kFieldMustNotBeBlank, name_.GetText());
    const auto days = core::ParseWholeNumber(days_.GetText());
    // The field takes up to three digits, so 999 can be typed but is refused here: 365 passes, 366
    // doesn't. A text that can't be read as a number is refused as well.
    if (!days || *days > 365) days_.SetError(invalid, text::kErrorTitle, 0, "Messages can be kept for up to 365 days.");
  }
  void OnOK() override {
    // The dialog stays open when a check fails, so that the user can correct the field.
    if (Validate()) EndDialog(IDOK);
  }

 private:
  XEdit name_{*this, kName, {.limit = 40}};
  XComboBox server_{*this, kServerName, {.list_limit = 6}};
  XEdit days_{*this, kDays, {.limit = 3, .filter = kFilterDigits}};
  XStatic unit_{*this, kUnit};
  XEdit description_{*this, kDescription};
  XEdit address_{*this, kAddress, {.grey_read_only = true}};
  // One object stands for the whole group and is given the id of its first button.
  XRadioButton announce_{*this, kAnnounceAtOnce, 1};
  XCheckBox show_{*this, 310, 1};
};

// ---- Lists that are edited in place

const DialogTable kPeople{
    101,
    "Recipients",
    layout::Row{layout::Label{kToLabel, "&To:"}, layout::Edit{kTo}.Width(44)},
    layout::Row{layout::Label{kKnownLabel, "&Addresses:"}, layout::Edit{kKnown}.Lines(6)},
    layout::Buttons{IDOK, IDCANCEL},
};

// Both fields are plain edit controls in the table. ListEditField takes them over in OnInitDialog,
// which is why they have no constructor arguments here, unlike the bound controls of Fields.
class People : public XModalDialog {
 public:
  explicit People(HWND owner) : XModalDialog(101, owner) {}

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    // Comes after the base class's OnInitDialog, since it needs the control and its label to
    // exist. `label` is the id of the text beside the field, which is why that label has an id of
    // its own.
    to_.Create(m_hWnd, kTo, {.drop_down = true, .label = kToLabel});
    for (const char* address : {"ann@example.com", "birds@lists.example.com", "warden@example.org"})
      to_.AddEntry(address);
    to_.SelectEntry(0);
    // This list is sorted and has a second column for the person's name, so AddEntry gets two
    // texts.
    known_.Create(m_hWnd, kKnown, {.sorted = true, .second_column = 70, .label = kKnownLabel});
    known_.AddEntry("ann@example.com", "Ann Fletcher");
    known_.AddEntry("warden@example.org", "The warden");
    // Counts from 0, so this is the warden. The two addresses are already in order, and sorting
    // doesn't move them.
    known_.SelectEntry(1);
    return result;
  }

 private:
  ListEditField to_, known_;
};

// ---- Long lists

const DialogTable kGroups{
    102,
    "Newsgroup subscription",
    layout::Row{layout::Label{"&Newsgroup:"}, layout::Edit{kGroupName}, layout::Button{kFind, "&Find"},
                layout::Button{kFindNext, "Find ne&xt"}},
    layout::Label{kLetters, "A"},
    layout::List{kGroupList}.Multiple().Lines(16).Width(64).Style(LBS_OWNERDRAWFIXED),
    layout::Buttons{IDOK, IDCANCEL},
};

// The edit field holds the text to look for, `list_` searches `names_` for it, and `letters_`
// works on the same list. The dialog itself only passes the messages on.
class Groups : public XModalDialog {
 public:
  // Fifty thousand names, made before the dialog opens, to show how the list copes with a very
  // long model.
  explicit Groups(HWND owner) : XModalDialog(102, owner), names_(testkit::ManyNames(50'000)) {}
  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnControl(kGroupName, EN_CHANGE, &Groups::OnName),
                                    OnCommand(kFind, &Groups::OnFind),
                                    OnCommand(kFindNext, &Groups::OnFindNext),
                                    OnUpdate(kFind, &Groups::OnUpdateFind),
                                    OnUpdate(kFindNext, &Groups::OnUpdateFindNext),
                                }};
    return map;
  }

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    letters_.Attach(kLetters, m_hWnd);
    // The list learns of the edit field and of `found_` first, then it is attached to its control,
    // and the names come last. Both are passed by address and so must be members, not locals of
    // this function.
    list_.SetEditField(this, &name_, &found_);
    list_.AttachList();
    list_.SetModel(&names_);
    // Runs the update handlers once, so that the two Find buttons start in the right state and not
    // only after the first key.
    UpdateDialogControls(*this, false);
    return result;
  }

 private:
  // The list decides what a changed text means, and also whether the buttons are enabled.
  void OnName() { list_.OnEditChange(); }
  void OnFind() { list_.FindFirst(); }
  void OnFindNext() { list_.FindNext(); }
  void OnUpdateFind(CCmdUI& ui) { list_.OnUpdateFind(ui); }
  void OnUpdateFindNext(CCmdUI& ui) { list_.OnUpdateFindNext(ui); }

  // Stands before `list_`, which is given its address. Members go in reverse order, so the names
  // outlive the list that shows them. For the same reason `letters_` follows `list_`, which it
  // needs when it is built.
  testkit::NameList names_;
  XEdit name_{*this, kGroupName};
  EntryListBox list_{*this, kGroupList};
  LetterBar letters_{list_};
  bool found_ = false;
};

// ---- Short ones, and a text to read

const DialogTable kLists{
    103,
    "Folders",
    layout::Row{layout::Column{layout::Label{"&Show in the mail window:"},
                               layout::List{kFolders}.Lines(7).Width(30).Style(LBS_OWNERDRAWFIXED)},
                layout::Column{layout::Label{"&Address books:"},
                               layout::List{kBooks}.Multiple().Lines(7).Width(40).Style(LBS_OWNERDRAWFIXED)}},
    layout::Label{"Hints and tips:"},
    layout::Edit{kTipText}.Lines(7).Width(72),
    layout::Buttons{IDOK, IDCANCEL},
};

// Markup as StyledLayout's texts have it, with some end tags left out, such as those of list
// items.
constexpr char kTip[] =
    "<h3>Sort your letters by themselves</h3><p>A <b>rule</b> looks at each letter that arrives and puts it where you "
    "want it. Begin with one for every mailing list that you read, so that the in tray is left for letters to "
    "<i>you</i>.</p><ul><li>Open a letter of the list.<li>Choose <b>New rule</b> from the Letter menu.<li>Choose a "
    "box, or type the name of a new one.</ul><p>Rules are tried from top to bottom. The first one that suits the "
    "letter "
    "decides, unless it says that others may follow. You can change their order with the arrows beside the list, and "
    "try them out on letters that came long ago.</p>";

class Lists : public XModalDialog {
 public:
  explicit Lists(HWND owner) : XModalDialog(103, owner) {}

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    unsigned value = 0;
    for (const char* name : {"In tray", "Out tray", "Sent letters", "Birds of the moor", "Waste basket"}) {
      // Counts from 1, so the folders get the values 1 to 5. The last argument is 1 for odd
      // values: "In tray", "Sent letters" and "Waste basket".
      value++;
      folders_.AddItem(name, value, value % 2);
    }
    // Counts from 0, unlike the values above: this is "Birds of the moor", whose value is 4.
    folders_.SetCurSel(3);
    const int stops[] = {90, 150};
    // Set before the rows go in. Each row has two tabs, one for each stop: name, number of
    // addresses, and an example.
    books_.tab_stops().Set(stops, false);
    bool failed;
    for (const char* row : {"Friends\t42\tann@example.com", "The walking club and its guests\t118\tclub@example.org",
                            "Wardens\t7\twardens@moor.example.net"})
      books_.AddAndSelect(m_hWnd, row, 0, &failed);
    return result;
  }

 private:
  TrackListBox folders_{*this, kFolders};
  XListBox books_{*this, kBooks, {.multiple = true}};
  // Gets its text right here, so OnInitDialog has nothing to do for it.
  TextViewEdit tip_{*this, kTipText, kTip};
};

// ---- A wizard and a sheet with pages

enum : unsigned { kWelcome = 20911, kServer, kGeneral, kTimes, kText = 301 };

// kText and the ids after it occur again in the tables below. That works because each page is a
// dialog of its own.
const DialogTable kWelcomeTable{
    kWelcome,
    "Welcome",
    {.page = true},
    layout::Row{layout::Picture{picture::kWizard, picture::kWizard},
                layout::Column{layout::Label{"This sets up a new mail box. You can change everything later."},
                               layout::Row{layout::Label{"Na&me of the box"}, layout::Edit{kText}},
                               layout::Row{layout::Label{"&Owner"}, layout::Edit{kText + 1}},
                               layout::Check{kText + 2, "&Keep letters for a month"}}},
};
const DialogTable kServerTable{
    kServer,
    "Server",
    {.page = true},
    layout::Row{layout::Picture{picture::kWizard, picture::kWizard},
                layout::Column{layout::Label{"Where do the letters come from?"},
                               layout::Row{layout::Label{"&Server"}, layout::Edit{kText}},
                               layout::Row{layout::Label{"&Account"}, layout::Edit{kText + 1}}}},
};
const DialogTable kGeneralTable{
    kGeneral,
    "General",
    {.page = true},
    layout::Row{layout::Label{"&Name"}, layout::Edit{kText}},
    layout::Row{layout::Label{"&Keep"}, layout::Edit{kText + 1}.Width(6), layout::Label{"days"}},
    layout::Group{"When a letter arrives", layout::Check{kText + 2, "&Play a sound"},
                  layout::Check{kText + 3, "&Show a message"}},
};
const DialogTable kTimesTable{
    kTimes,
    "Dates",
    {.page = true},
    layout::Group{"Times", layout::Radio{kText, "&Local time"}, layout::Radio{kText + 1, "&As written"}},
};

// One class serves both pages of the wizard. It asks only for a field with the id kText in the
// page's table; the other controls are left unbound.
struct TextPage : WizardPage {
  using WizardPage::WizardPage;
  void GetInvalidControl(InvalidField& invalid) override {
    // Tests the collapsed text and not the raw one, so that a field without real content counts as
    // blank.
    if (text.GetCollapsedText().empty()) text.SetError(invalid, 0, 0, "Please fill in the first field.");
  }
  XEdit text{*this, kText};
};

// The pages are members, as the sheet is given their addresses and they have to last as long as it
// does. They appear in the order of the AddPage calls.
struct BoxWizard : WizardSheet {
  explicit BoxWizard(HWND owner) : WizardSheet(0, owner) {
    AddPage(&welcome);
    AddPage(&server);
  }
  bool OnInitDialog() override {
    const bool focus = WizardSheet::OnInitDialog();
    // The constructor gives no title, so it is set here, once the window exists. The base class's
    // answer about the focus is passed on unchanged.
    SetWindowText("Mailbox Setup Wizard");
    return focus;
  }
  TextPage welcome{*this, kWelcome}, server{*this, kServer};
};

// ---- Dialogs with settings

ProfileFile& Settings() {
  // Opened at the first call and then shared: the colours and the tips keep their settings in the
  // same file.
  static ProfileFile settings(GetConfigFolder() + "/gallery.ini");
  return settings;
}

// Uses the dialog that DatePage brings along, so there is no table for it here.
class DatesSentPage : public XPropertyPage {
 public:
  explicit DatesSentPage(CPropertySheet& sheet) : XPropertyPage(sheet, DatePage::kDialog) {}
  bool OnCmdMsg(const Command& command) override {
    // The date controls get each command first. What they don't handle goes the usual way through
    // the page.
    return dates_.OnCmdMsg(command) || XPropertyPage::OnCmdMsg(command);
  }

 private:
  DatePage dates_{*this, {}};
};

}  // namespace
void ShowDates(HWND frame) {
  XPropertySheet sheet("Mailbox time and date format", frame);
  // The sheet must exist before its page, which is built with it. The page is then destroyed
  // first.
  DatesSentPage sent(sheet);
  sheet.AddPage(&sent);
  sheet.DoModal();
}

void ShowColors(HWND frame) {
  // Static, so that colours chosen once are still there when the dialog is opened again. The
  // entries below point to these two, and the dialog changes them through the pointers.
  static COLORREF read = RGB(0, 0, 0), unread = RGB(160, 0, 0);
  const ColorEntry entries[] = {{text::kFullNameTitle, text::kNotExecutable, &read},
                                {text::kSelectPathTitle, 0, &unread}};
  // Counts from 0, so the dialog begins with the second entry, the one for `unread`.
  int chosen = 1;
  ChooseColors(frame, Settings(), "lists", entries, chosen);
}

namespace {

// Pretends to work for about 30 seconds: 300 rounds of a tenth of a second each. The total given
// to the box is the same 300, so a change to one needs a change to the other.
void WorkAtLength(HWND frame, bool progress) {
  ProgressBox box(frame, frame, "Import", "Reading the mail folders", 0);
  if (progress) box.SetTotal(300, text::kPercentDone);
  // With progress, Step both moves the bar and reports whether to stop. Without it, only the
  // question is asked. Either way the loop notices a cancel before the next pause, so within about
  // a tenth of a second.
  for (int i = 0; i < 300 && !(progress ? box.Step() : box.IsCancelled()); i++) Sleep(100);
}

}  // namespace

// ---- What can be shown

void ShowFields(HWND frame) { Fields(frame).DoModal(); }
void ShowPeople(HWND frame) { People(frame).DoModal(); }
void ShowGroups(HWND frame) { Groups(frame).DoModal(); }
void ShowLists(HWND frame) { Lists(frame).DoModal(); }
void ShowMouseOptions(HWND frame) { MouseOptionsDialog(frame).DoModal(); }
void ShowName(HWND frame) { NameDialog(frame).DoModal(); }
void ShowAbout(HWND frame) { AboutBox(AboutBox::kDialog, frame, "The window kit's gallery").DoModal(); }
void ShowTips(HWND frame) {
  Tips tips(Settings(), "LARKTIPS.RVN");
  // Follows the stored setting. While tips are switched off, the command changes the setting and
  // doesn't open the dialog.
  if (tips.AreShownAtStartup())
    tips.ShowTipsDialog(frame);
  else
    tips.ToggleTipsAtStartup(frame);
}
void ShowWizard(HWND frame) { BoxWizard(frame).DoModal(); }
void ShowSheet(HWND frame) {
  XPropertySheet sheet("Mail box", frame);
  // Plain pages without a class of their own, since nothing in them is bound or checked. As locals
  // they last until DoModal has returned.
  XPropertyPage general(sheet, kGeneral), times(sheet, kTimes);
  sheet.AddPage(&general);
  sheet.AddPage(&times);
  sheet.DoModal();
}
void ShowFolder(HWND frame) {
  // Goes in as the folder to begin with and comes back as the one chosen. The alert shows it only
  // if the user didn't cancel.
  std::string path = "/usr";
  if (ChoosePath(frame, path)) AlertWarn(frame, "Folder", path);
}
void ShowSave(HWND frame) {
  XFileDialog dialog(frame, "Save the letters", {.types = {kTextFiles, kHtmlFiles}, .save = true});
  dialog.Run({.name = DefaultFileStem(FileStem::kMail), .digits = 3, .ask = true});
}

void ShowAlert(HWND frame) { AlertAsk(frame, "Delete", "Do you really want to delete the 12 selected messages?"); }
// Builds the text piece by piece, because its parts look different: running text, addresses as a
// block, and a long path. The names and the path are long on purpose, to show how the alert breaks
// them.
void ShowLongAlert(HWND frame) {
  AlertRequest request("These messages couldn't be sent, because their recipients are unknown to the server:");
  request.AppendBlankLine();
  for (const char* name : {"ann@example.com", "the birdwatchers of the moor <birds@lists.example.com>",
                           "somebody.with.a.long.name@mail.example.org"})
    request.Append(name, kAlertBlock);
  request.AppendBlankLine();
  request.Append("They are kept in the out tray. Their text is also stored in the file");
  request.Append("/home/ann/letters/a folder with a rather long name/another one/unsent letters.txt", kAlertPath);
  request.AppendBlankLine();
  request.Append("Do you want to correct the addresses now?");
  AlertBoxText(frame, MB_YESNOCANCEL | MB_ICONEXCLAMATION, "Sending", request);
}

void ShowAlertChoice(HWND frame) {
  // The labels at the end name the three buttons from first to last. MB_DEFBUTTON3 makes the
  // third, "Choose another", the default.
  AlertChoiceText(frame, MB_ICONQUESTION | MB_DEFBUTTON3, true, "Save a file",
                  "letters.txt already exists.\n\nDo you want to overwrite this file, append to it, or choose another?",
                  {"&Overwrite\nfile", "&Append", "&Choose\nanother"});
}

// One of them from a thread that has no windows of its own.
void ShowTwoAlerts(HWND frame) {
  // Has to be a named variable. A temporary would be joined at the end of this line, and the
  // second alert would come only after the first was answered. As it is, both are up together, and
  // the function returns once both are closed.
  const std::jthread other([] { AlertWarn(0, "Connection", "The server news.example.net doesn't answer."); });
  AlertAsk(frame, "Out tray", "Two letters couldn't be sent. Do you want to try again?");
}
void ShowLateAlert(HWND frame) {
  {
    // The inner block ends the busy box before the alert appears. GetActiveWindow gives null when
    // no window of this thread is active, so the wait ends when the user turns to another program.
    // The box can't be cancelled, so that is the way out.
    BusyBox box(frame, frame, "Import", "Reading the mail folders", kNotCancellable, 0);
    box.WaitUntil([] { return !GetActiveWindow(); });
  }
  AlertWarn(frame, "Connection", "The server news.example.net doesn't answer.");
}
void ShowFault(HWND) {
  // A made-up fault. Nothing has failed, and the frame isn't needed as an owner.
  AskForFaultComments("protection fault at 0004:0012AB34 of larkmoor", "/home/ann/larkmoor/fault.txt");
}
void ShowBusy(HWND frame) { WorkAtLength(frame, false); }
void ShowProgress(HWND frame) { WorkAtLength(frame, true); }

}  // namespace gallery
