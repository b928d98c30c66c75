// The spelling check of a writer's text, as the editor sees it.
//
// The editor makes one for each writer's text that it shows, says what the user does, and hands it the spelling
// commands through its message map. It learns of edits by observing the text, and needn't redraw: the editor observes
// the text too. This base class checks nothing.
#pragma once

#include <functional>
#include <memory>

#include "mailapp/editor/model/text_record.h"
#include "platform/frame/cmd_target.h"

namespace mailapp {

class EView;

class TextSpelling : public CCmdTarget {
 public:
  // These two are called inside the edit's undo group, with the caret at its new place.
  virtual void OnTyped(TextRange) {}
  virtual void OnEdited() {}  // A deletion, a paste or a replacement. After undo and redo too, but outside any group.
  virtual void OnCaretMoved(TextOffset /*from*/, TextOffset /*to*/) {}  // By a key or the mouse.
  virtual void OnPause() {}                                             // No key was pressed for three seconds.
  virtual void OnSetFocus() {}
  virtual void OnKillFocus() {}
  virtual void OnFindMessage() {}                        // The user has turned to the find dialog.
  virtual void OnSubjectFocus() {}                       // The user has turned to the subject line.
  virtual void OnSpellCheckMessage(bool /*recheck*/) {}  // "LarkmoorSpellCheck", with its wParam.

  virtual bool ShowsIgnored() const { return false; }  // Ignored words are underlined too.
  // Fills the menu for a marked word at the caret. An empty menu gets the window's usual entries.
  virtual void AppendContextMenu(HMENU) {}

  // Returns true when the message may be sent at once. Otherwise EView::PostAfterSpelling is called later.
  virtual bool PostCheck() { return true; }
  virtual void ResetSendCheck() {}
  virtual void SetSubjectPending(bool) {}
};

// The view shows the text already when the factory is called. Returns the former factory.
using SpellingFactory = std::function<std::unique_ptr<TextSpelling>(EView&)>;
SpellingFactory SetSpellingFactory(SpellingFactory factory);
std::unique_ptr<TextSpelling> MakeTextSpelling(EView& view);  // Null without a factory.

}  // namespace mailapp
