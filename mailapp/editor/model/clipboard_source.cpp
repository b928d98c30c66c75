/*
 * Keeps track of the one source whose text the program has promised to the clipboard, and has it
 * rendered on demand. SetClipboardSource makes the promise, the two render functions keep it, and
 * ReleaseClipboardSource ends it.
 */
#include "mailapp/editor/model/clipboard_source.h"

#include <utility>

#include "platform/window/clipboard.h"

namespace mailapp {
namespace {

HWND clipboard_window = 0;
ClipTextSource* clipboard_source = nullptr;

}  // namespace

void SetClipboardWindow(HWND window) { clipboard_window = window; }
HWND GetClipboardWindow() { return clipboard_window; }

bool SetClipboardSource(ClipTextSource& source) {
  if (!OpenClipboard(clipboard_window)) return false;
  EmptyClipboard();
  // Must come before the new source is stored, or that one would be released instead.
  ReleaseClipboardSource();
  clipboard_source = &source;
  SetClipboardData(CF_TEXT, std::nullopt);
  CloseClipboard();
  return true;
}

ClipTextSource* GetClipboardSource() {
  // The notice that another program took the clipboard may still be on its way.
  if (GetClipboardOwner() != clipboard_window) ReleaseClipboardSource();
  return clipboard_source;
}

void RenderClipboard(UINT format) {
  // Doesn't open the clipboard: during WM_RENDERFORMAT the program that asks has it open.
  if (clipboard_source && format == CF_TEXT) SetClipboardData(CF_TEXT, clipboard_source->Render());
}

void RenderAllClipboardFormats() {
  if (!GetClipboardSource() || !OpenClipboard(clipboard_window)) return;
  RenderClipboard(CF_TEXT);
  CloseClipboard();
}

void ReleaseClipboardSource() {
  // Clears the pointer first, so a second call finds nothing to release.
  if (ClipTextSource* const source = std::exchange(clipboard_source, nullptr)) source->Release();
}

}  // namespace mailapp
