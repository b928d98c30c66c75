// What the text views ask of the main frame. The program sets its own at start-up; this base class does nothing.
#pragma once

#include <string_view>

#include "mailapp/editor/model/text_search.h"
#include "platform/base/types.h"

class CWnd;

namespace core {
class ProfileFile;
}

namespace mailapp {

class EditorShell {
 public:
  virtual ~EditorShell() = default;

  virtual bool IsOvertype() const { return false; }
  virtual void SetStatusText(std::string_view) {}               // An empty text brings back the usual prompt.
  virtual core::ProfileFile* GetSettings() { return nullptr; }  // Where the user's own colours are kept.
  virtual void OnPreview(CWnd& /*view*/, bool /*begins*/) {}    // The button bar is a neutral one meanwhile.

  // The messages of the find dialog go to the view that had the focus last; those of the spelling dialog to the last
  // one that checks its spelling.
  virtual void OnViewFocused(CWnd& /*view*/, bool /*checks_spelling*/) {}
  virtual void OnViewDestroyed(CWnd& /*view*/) {}

  // The one find or replace dialog. Those below do nothing while it isn't open.
  virtual void OpenFind(CWnd& /*view*/) {}
  virtual void OpenReplace(CWnd& /*view*/) {}
  virtual SearchOptions GetFindOptions() const { return {}; }  // The stored ones, for a message without lParam.
  virtual HWND GetFindDialog() const { return 0; }
  virtual void EnableReplace(bool) {}
  virtual void CloseFind() {}

  // The one spelling dialog, which the main frame destroys when the program ends.
  virtual void SetSpellDialog(HWND /*dialog*/, HWND /*view*/) {}
  virtual void CloseSpellDialog() {}
};

EditorShell& GetEditorShell();
// Returns the former one; null puts the base class back.
EditorShell* SetEditorShell(EditorShell* shell);

}  // namespace mailapp
