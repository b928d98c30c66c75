/*
 * Script errors are shown as alerts, and a script's questions as modal dialogs whose controls are
 * made from the question itself. Ask builds the dialog, for which PartsOf turns the type of the
 * question into text lines, an answer field where one is needed, and buttons. Yes/no questions end
 * through their buttons, the others through OnOK, which checks the text first. The answer counts
 * only if the dialog ended with IDOK; otherwise Ask returns nothing.
 */
#include "duvariv/dial/windows/script_dialogs.h"

#include "core/base/text.h"
#include "duvariv/dial/windows/strings.h"
#include "duvariv/shell/text/log.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xdialog.h"

namespace duvariv {
namespace {

using Type = ScriptQuestion::Type;

bool IsYesOrNo(const ScriptQuestion& question) {
  return question.type == Type::kYesNo || question.type == Type::kNoYes;
}

std::vector<layout::Part> PartsOf(const ScriptQuestion& question) {
  constexpr std::size_t kMostLines = 11, kFewestLines = 3;
  constexpr int kColumns = 58;
  layout::Group box{"Configuration question"};
  // Two lines of text give three labels, the last one blank; twenty give eleven, and the rest is
  // not shown.
  for (std::size_t i = 0; i < std::clamp(question.lines.size(), kFewestLines, kMostLines); ++i)
    box.parts.push_back(layout::Label{i < question.lines.size() ? question.lines[i] : ""}.Plain().Width(kColumns));

  if (question.type == Type::kYesNo) return {box, layout::Buttons{IDYES, IDNO, IDCANCEL}};
  if (question.type == Type::kNoYes) return {box, layout::Buttons{IDNO, IDYES, IDCANCEL}};
  if (question.type != Type::kNone) {
    const DWORD style = question.type == Type::kPassword ? DWORD{ES_PASSWORD} : 0;
    box.parts.push_back(
        layout::Row{layout::Label{question.label}.Plain(), layout::Edit{ScriptDialogs::kAnswerField}.Style(style)});
  }
  return {box, layout::Buttons{IDOK, IDCANCEL}};
}

class QuestionDialog : public XModalDialog {
 public:
  QuestionDialog(HWND owner, const ScriptQuestion& question)
      : XModalDialog(ScriptDialogs::kQuestionDialog, owner),
        question_(question),
        table_(ScriptDialogs::kQuestionDialog, question.title, {}, PartsOf(question)) {}

  const MessageMap& Messages() override {
    // IDYES is 6 and IDNO is 7, so the range covers just these two buttons.
    static const MessageMap map{XModalDialog::Messages(), {OnCommandRange(IDYES, IDNO, &QuestionDialog::OnYesOrNo)}};
    return map;
  }
  const std::string& answer() const { return answer_; }

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    SetDlgItemText(m_hWnd, ScriptDialogs::kAnswerField, question_.start_value);
    // False tells Windows that the focus is already set; true would let it move to the first
    // control. A start value other than NO counts as yes.
    if (!IsYesOrNo(question_) || question_.start_value.empty()) return result;
    ::SetFocus(GetDlgItem(EqualsNoCase(question_.start_value, "NO") ? IDNO : IDYES));
    return false;
  }
  void OnYesOrNo(UINT button) {
    answer_ = button == IDYES ? "YES" : "NO";
    // No also ends with IDOK, since Ask takes other results for a cancelled question.
    EndDialog(IDOK);
  }
  void OnOK() override {
    // Enter can send IDOK even to a dialog without an OK button. A yes/no question must not take
    // that for a typed answer.
    if (IsYesOrNo(question_)) return;
    answer_ = Trim(GetDlgItemText(m_hWnd, ScriptDialogs::kAnswerField));
    // Zero means that the answer will do; another value is the number of the message to show, and
    // the dialog stays open.
    const unsigned fault = question_.Check(answer_);
    if (!fault) return EndDialog(IDOK);
    AlertWarn(m_hWnd, question_.title, AlertRequest(fault));
    SendMessage(WM_NEXTDLGCTL, GetDlgItem(ScriptDialogs::kAnswerField), true);
  }

  const ScriptQuestion& question_;
  const DialogTable table_;
  std::string answer_;
};

}  // namespace

void ScriptDialogs::ReportError(const std::string& error) {
  show_ ? show_(error) : LogPrint(error);
  AlertWarnId(owner_, text::kScriptErrorTitle, AlertRequest(error, kAlertLeft));
}

std::optional<std::string> ScriptDialogs::Ask(const ScriptQuestion& question) {
  QuestionDialog dialog(owner_, question);
  return dialog.DoModal() == IDOK ? std::optional(dialog.answer()) : std::nullopt;
}

}  // namespace duvariv
