// Who in the program holds the clipboard's text. The text is only promised, and made when another program asks for it.
//
// The main frame names itself with SetClipboardWindow, and passes on WM_RENDERFORMAT, WM_RENDERALLFORMATS and
// WM_DESTROYCLIPBOARD.
#pragma once

#include <string>

#include "platform/base/types.h"

namespace mailapp {

struct CopiedItems;

class ClipTextSource {
 public:
  virtual ~ClipTextSource() = default;
  virtual std::string Render() = 0;  // With CR LF.
  virtual void Release() = 0;        // Somebody else has taken the clipboard.
  // A list's source returns its messages, which a writer then pastes as an attachment.
  virtual const CopiedItems* GetCopiedItems() const { return nullptr; }
};

void SetClipboardWindow(HWND window);
HWND GetClipboardWindow();

// Empties the clipboard, which releases the former source (even if that is the same one), and promises text. Fill the
// source afterwards. Returns false, and changes nothing, when the clipboard can't be opened.
[[nodiscard]] bool SetClipboardSource(ClipTextSource& source);
ClipTextSource* GetClipboardSource();

void RenderClipboard(UINT format);  // WM_RENDERFORMAT
void RenderAllClipboardFormats();   // WM_RENDERALLFORMATS
void ReleaseClipboardSource();      // WM_DESTROYCLIPBOARD

}  // namespace mailapp
