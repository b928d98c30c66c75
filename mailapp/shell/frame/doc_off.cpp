/*
 * Ties a document to its frame and to the application's list of documents. The frame may be
 * missing, so the methods that use it check for that first.
 */
#include "mailapp/shell/frame/doc_off.h"

#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"

namespace mailapp {

DocOff::~DocOff() {
  // The frame can outlive the document and must not keep a pointer to it.
  if (frame_) frame_->document_ = nullptr;
  // The cast gives null when there is no application or one of another type.
  if (auto* app = dynamic_cast<AppOff*>(AfxGetApp())) std::erase(app->documents_, this);
}

void DocOff::SetTitle(std::string_view title) {
  constexpr std::size_t kLongestTitle = 200;
  XMDIDocument::SetTitle(title.substr(0, kLongestTitle));
}

bool DocOff::IsFrameMinimized() const { return !frame_ || frame_->IsMinimized(); }

void DocOff::BringToFront() {
  if (frame_) frame_->ActivateFrame();
}

bool DocOff::IsInFront() const {
  FrameOff& main = GetApp().frame();
  return !IsFrameMinimized() && !main.IsIconic() && main.MDIGetActive() == frame_;
}

// An open dialog is the active window itself, so the document behind it is in front but not in
// use.
bool DocOff::IsInUse() const { return IsInFront() && GetActiveWindow() == GetApp().main_window(); }

void DocOff::SetFrameIcon() {
  if (frame_) frame_->SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(frame_->kind())));
}

}  // namespace mailapp
