// The small dialogs of the call cost window: expiry, dialling delays and the format of dates.
#include "core/base/text.h"
#include "duvariv/costs/call_log.h"
#include "duvariv/costs/windows/cost_dialogs.h"
#include "duvariv/costs/windows/strings.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/settings/configuration.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/settings/date_page.h"

namespace duvariv {
namespace {

using namespace layout;

// The order matters. Each group of radio buttons is counted from its first number, and
// EnableFields goes through everything from kCountField to kCountLabel, so a new control between
// those two would be switched on and off with them.
enum : unsigned {
  kExpiryDialog = 2860,
  kManual,
  kAutomatic,
  kCountField,
  kKeepRecords,
  kKeepDays,
  kKeepMonths,
  kCountLabel,
};

const DialogTable kExpiryTable{
    kExpiryDialog,
    "Expiry of call records to create summaries",
    {.width = 270},  // for its title
    Radio{kManual, "Manually created &summaries only"},
    Radio{kAutomatic, "&Automatically summarise records"},
    Row{Label{kCountLabel, "&Keep full details of:"}.Width(17), Edit{kCountField}.Width(7),
        Column{Radio{kKeepRecords, "&individual records"}, Radio{kKeepDays, "&days of records"},
               Radio{kKeepMonths, "&months of records"}}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Two groups of buttons together make one option: the first says whether records expire
// automatically, the second in which unit the count is given. The member expiry holds the old
// setting until OnOK replaces it.
class ExpiryDialog : public XModalDialog {
 public:
  // The comparison gives 0 for the manual button and 1 for the automatic one. The unit is the
  // distance of the option from kKeepRecords, so the option right after it picks the second
  // button. A negative distance is raised to 0, so that one unit is always marked.
  ExpiryDialog(HWND owner, const Expiry& before)
      : XModalDialog(kExpiryDialog, owner),
        expiry(before),
        is_automatic_(*this, kManual, before.option != ExpireOpt::kNever),
        unit_(*this, kKeepRecords, std::max(static_cast<int>(before.option) - kFirstUnit, 0)) {}

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {OnCommandRange(kManual, kAutomatic, &ExpiryDialog::EnableFields)}};
    return map;
  }

  Expiry expiry;

 private:
  // Ties the unit buttons to the options: OnOK adds the button's index to this number, and the
  // constructor subtracts it. The options must therefore follow each other in the order of the
  // buttons.
  static constexpr int kFirstUnit = static_cast<int>(ExpireOpt::kKeepRecords);

  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    count_.SetText(std::to_string(expiry.count));
    EnableFields();
    return result;
  }

  void EnableFields() {
    // The count, its label and the three units mean something only for automatic expiry, so they
    // are greyed otherwise. This runs at the start and each time one of the first two buttons is
    // pressed.
    for (unsigned id = kCountField; id <= kCountLabel; ++id) ::EnableWindow(GetDlgItem(id), is_automatic_.GetValue());
  }

  void GetInvalidControl(InvalidField& invalid) override {
    // With manual summaries the count is not checked, so a number out of range in the greyed field
    // cannot keep the dialog open.
    if (is_automatic_.GetValue())
      count_.RequireNumber(
          invalid, {text::kAutomaticExpiryTitle, text::kExpiryRange, text::kExpiryRange, 0, Expiry::kLargestCount});
  }

  void OnOK() override {
    if (!Validate()) return;
    // The count is read even when expiry is manual, so the number in the field is returned along
    // with kNever and not lost.
    expiry = {is_automatic_.GetValue() ? static_cast<ExpireOpt>(kFirstUnit + unit_.GetValue()) : ExpireOpt::kNever,
              ParseNumber(count_.GetText())};
    EndDialog(IDOK);
  }

  XRadioButton is_automatic_, unit_;
  // The filter leaves just digits, so no minus sign can be typed; the upper limit is checked in
  // GetInvalidControl.
  XEdit count_{*this, kCountField, {.limit = 5, .filter = kFilterDigits}};
};

enum : unsigned { kDelayDialog = 2880, kDelayField, kExtraField };

const DialogTable kDelayTable{
    kDelayDialog,
    "Configure connection delay",
    Label{"When Larkmoor dials, it is not possible to know for certain exactly when the remote machine answers and "
          "charging starts for the call."},
    Row{Label{"&Assume the delay to be:"}, Edit{kDelayField}.Width(5), Label{"seconds."}},
    Line{},
    Label{"If another dialler is used, by the time that Duvariv is told that it may use the connection, the call will "
          "already have been connected for some time."},
    Row{Label{"&To each such call add an extra:"}, Edit{kExtraField}.Width(5), Label{"seconds."}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Reads the delays from the settings when it opens and writes them back on OK, which is why it has
// no result for the caller.
class DelayDialog : public XModalDialog {
 public:
  explicit DelayDialog(HWND owner) : XModalDialog(kDelayDialog, owner) {}

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    const CallDelays delays = CallDelays::Read(settings_);
    delay_.SetText(std::to_string(delays.delay_time));
    extra_.SetText(std::to_string(delays.extra_time));
    return result;
  }

  void GetInvalidControl(InvalidField& invalid) override {
    // Both fields have the same range, from 0 to the longest delay, and share one message.
    for (XEdit* field : {&delay_, &extra_})
      field->RequireNumber(invalid, {text::kDelayTitle, text::kDelayRange, text::kDelayRange, 0, CallDelays::kLongest});
  }

  void OnOK() override {
    if (!Validate()) return;
    // The numbers are given by position, first the assumed delay and then the extra time. Write
    // puts them into the settings and Save has to follow it, or the file would keep the old ones.
    CallDelays{ParseNumber(delay_.GetText()), ParseNumber(extra_.GetText())}.Write(settings_);
    settings_.Save();
    EndDialog(IDOK);
  }

  // A reference to the program's own settings, not a copy, so what OnOK writes is seen by the rest
  // of the program too.
  ProfileFile& settings_ = GetConfiguration().settings();
  XEdit delay_{*this, kDelayField, {.filter = kFilterDigits}}, extra_{*this, kExtraField, {.filter = kFilterDigits}};
};

constexpr unsigned kDateFormatDialog = 2920;

const DialogTable kDateFormatTable{kDateFormatDialog,
                                   "Date format for Call Costs",
                                   {.width = 200},
                                   DatePage::Fields(),
                                   Buttons{IDOK, IDCANCEL, ID_HELP}};

class DateFormatDialog : public XModalDialog {
 public:
  DateFormatDialog(HWND owner, const DateDisplay& before)
      : XModalDialog(kDateFormatDialog, owner), page_(*this, before) {}

  // The page's fields are placed directly in this dialog, so their commands arrive here. The page
  // is asked first, and what it does not handle, such as OK, goes on to the dialog.
  bool OnCmdMsg(const Command& command) override { return page_.OnCmdMsg(command) || XModalDialog::OnCmdMsg(command); }

  // Filled in by OnOK; until then it does not hold the format that the dialog was opened with,
  // which went to the page.
  DateDisplay display;

 private:
  void OnOK() override {
    display = page_.Collect();
    EndDialog(IDOK);
  }

  DatePage page_;
};

}  // namespace

std::optional<Expiry> RunExpiryDialog(HWND owner, const Expiry& expiry) {
  ExpiryDialog dialog(owner, expiry);
  // The dialog object outlives its window, so its result can still be read here. Cancelling
  // returns no value, which the caller can tell from a setting confirmed unchanged.
  return dialog.DoModal() == IDOK ? std::optional(dialog.expiry) : std::nullopt;
}

void RunDelayDialog(HWND owner) { DelayDialog(owner).DoModal(); }

std::optional<DateDisplay> RunDateFormatDialog(HWND owner, const DateDisplay& display) {
  DateFormatDialog dialog(owner, display);
  return dialog.DoModal() == IDOK ? std::optional(dialog.display) : std::nullopt;
}

}  // namespace duvariv
