// Gives the text views what they need of the main window, for as long as it lives.
#pragma once

#include "mailapp/editor/view/editor_shell.h"

namespace mailapp {

class FrameOff;

class FrameEditorShell : public EditorShell {
 public:
  // The main frame makes this object while it is itself being constructed, so the reference may be
  // stored here, but nothing of the frame may be called yet.
  explicit FrameEditorShell(FrameOff& frame) : frame_(frame), former_(SetEditorShell(this)) {}
  // Puts back the shell that was there before. Nested shells therefore have to end in the reverse
  // order of their making, or one that is gone would be installed again.
  ~FrameEditorShell() override { SetEditorShell(former_); }
  FrameEditorShell(const FrameEditorShell&) = delete;
  FrameEditorShell& operator=(const FrameEditorShell&) = delete;

  bool IsOvertype() const override;
  void SetStatusText(std::string_view text) override;
  core::ProfileFile* GetSettings() override;
  void OnPreview(CWnd& view, bool begins) override;
  void OnViewFocused(CWnd& view, bool checks_spelling) override;

  void OpenFind(CWnd& view) override;
  void OpenReplace(CWnd& view) override;
  SearchOptions GetFindOptions() const override;
  HWND GetFindDialog() const override;
  void EnableReplace(bool enable) override;
  void CloseFind() override;

  void SetSpellDialog(HWND dialog, HWND view) override;
  void CloseSpellDialog() override;

 private:
  FrameOff& frame_;
  EditorShell* const former_;
};

}  // namespace mailapp
