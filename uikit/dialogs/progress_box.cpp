#include "uikit/dialogs/progress_box.h"

#include "core/base/format.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/strings.h"

namespace uikit {

void ProgressBox::SetTotal(std::uint64_t total, unsigned format_id) {
  total_ = total;
  percent_format_ = total ? LoadString(format_id) : std::string();
}

bool ProgressBox::SetDone(std::uint64_t done) {
  if (IsCancelled()) return true;
  ShowDone(done);
  return false;
}

void ProgressBox::ShowDone(std::uint64_t done) {
  done_ = done;
  const int percent = done_ < total_ ? int(done_ * 100 / total_) : 99;
  SetText(step_text_ + FormatStr(percent_format_, percent));
}

void ProgressBox::OnCancelRequested() {
  if (AlertAsk(0, title_, AlertRequest(text::kReallyCancel)) != IDYES) Resume();
}

}  // namespace uikit
