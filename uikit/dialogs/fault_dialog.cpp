/*
 * Tells the user about a fault and collects a description of what they were doing.
 * AskForFaultComments runs the dialog modally; each way of closing it that reaches OnOK or
 * OnCancel stores the typed text first, and the function returns it.
 */
#include "uikit/dialogs/fault_dialog.h"

#include "core/base/format.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/strings.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace uikit {
namespace {

constexpr unsigned kFaultDialog = 600, kWhat = 601, kQuestion = 602, kReport = 603, kSorry = 605, kComments = 606;

const DialogTable kTable{
    kFaultDialog,
    "",
    layout::Label{kWhat, ""}.Plain().Lines(4).Width(64),
    layout::Label{kQuestion, "Please &describe what you were doing:"},
    layout::Edit{kComments}.Lines(6),
    layout::Label{kReport, ""}.Plain().Lines(5),
    layout::Label{kSorry, ""}.Plain().Lines(2),
    layout::Buttons{layout::Button{IDCANCEL, "&Terminate"}.Default()},
};

class FaultDialog : public XDialog {
 public:
  FaultDialog(const std::string& fault, const std::string& report)
      : XDialog(kFaultDialog), fault_(fault), report_(report) {}
  std::string Comments() const { return comments_; }

 protected:
  bool OnInitDialog() override {
    const std::string program = LoadString(text::kProgramName);
    SetWindowText(program);
    SetDlgItemText(m_hWnd, kWhat, FormatRes(text::kFaultOccurred, program, fault_));
    SetDlgItemText(m_hWnd, kReport, FormatRes(text::kFaultReportFile, report_));
    SetDlgItemText(m_hWnd, kSorry, FormatRes(text::kCannotContinue, program));
    XDialog::OnInitDialog();
    ::SetFocus(GetDlgItem(kComments));
    // False tells the dialog manager that the focus is already set; true would move it to the
    // first control that takes it.
    return false;
  }
  // Enter and the single button lead to the same end, so the comments are kept either way.
  void OnOK() override { OnCancel(); }
  void OnCancel() override {
    // Read while the control still exists. The string outlives the window, so Comments works after
    // DoModal.
    comments_ = GetDlgItemText(m_hWnd, kComments);
    EndDialog(IDCANCEL);
  }

 private:
  std::string fault_, report_, comments_;
};

}  // namespace

std::string AskForFaultComments(const std::string& fault, const std::string& report) {
  FaultDialog dialog(fault, report);
  dialog.DoModal();
  return dialog.Comments();
}

}  // namespace uikit
