/*
 * Opens the address book as a document with its own view in a frame, and finds the open one again
 * through the application's documents. The view names the place where the frame keeps its position
 * when it gets its first update, and draws nothing itself.
 */
#include "mailapp/admin/admin_commands.h"

#include "core/app/window_messages.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/shell/settings/settings_page.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "uikit/views/xmdi_view.h"

namespace mailapp {
namespace {

// TODO(admin): the address book's window is empty.
class DocAddrBook : public DocOff {
 public:
  DocAddrBook() { SetTitle("Address book"); }
};

class AddrBookView : public uikit::XMDIView {
  void OnInitialUpdate() override {
    // The cast holds because OpenAddressBook pairs this view with a DocAddrBook, which is a
    // DocOff.
    static_cast<DocOff*>(GetDocument())
        ->frame()
        ->SetPositionKey(kAddressBookSection, kStandardName, "Position", FrameKid::Keep::kDesk);
  }
  void OnDraw(HDC) override {}
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override {
    // The query is answered here with 1 and doesn't reach the base class; other messages go on to
    // it.
    return message == wm::kQueryClose ? 1 : XMDIView::WindowProc(message, wparam, lparam);
  }
};

}  // namespace

DocOff* OpenAddressBook() {
  auto* book = new DocAddrBook;
  // The caller gets the document only if its frame opened, so a non-null result has a window.
  return GetApp().OpenFrame(book, DocTemplate::Of<FrameKid, AddrBookView>(kAddressBookWindow)) ? book : nullptr;
}

DocOff* AddressBookDoc() {
  // The search must be made here, since DocAddrBook can't be named outside this source file.
  const std::vector<DocAddrBook*> open = GetApp().Documents<DocAddrBook>();
  return open.empty() ? nullptr : open.front();
}

// TODO(admin): all that follows.
std::uint32_t GetAddressBookStamp() { return 0; }
std::optional<std::vector<std::uint32_t>> ReadEntryMembers(std::uint32_t) { return std::vector<std::uint32_t>(); }
std::optional<std::string> ReadEntryAddress(std::uint32_t) { return std::string(); }
std::optional<PickedAddresses> PickAddresses(HWND) { return {}; }
MimeKnowledge LookUpMimeKnowledge(const message::NamedAddress&) { return MimeKnowledge::kNotListed; }
bool RecordReadsMime(const message::NamedAddress&) { return true; }

}  // namespace mailapp
