// The frame of every reader and writer: a text view with a ruler above it, and the bars that derived classes add.
#pragma once

#include "mailapp/editor/view/ruler/ruler_bar.h"
#include "mailapp/editor/view/view_frame.h"
#include "mailapp/shell/frame/frame_kid.h"

namespace mailapp {

class DocRText;

class FrameText : public FrameKid, public ViewFrame {
 public:
  bool IsRulerShown() const { return is_ruler_shown_; }

  const MessageMap& Messages() override;
  bool DestroyWindow() override;
  RulerBar* GetRuler() override { return &ruler_; }
  void InitialLayout() override;  // Also after the document has loaded another message.
  void ShowRuler(bool show) override;

 protected:
  DocRText& text_document() const;
  virtual bool CreateBars() = 0;  // The outermost first.
  virtual void FillBars() = 0;

  bool LoadPlacement(WINDOWPLACEMENT& placement) override;
  void ShowContextMenu(HWND clicked, POINT screen) override;

 private:
  int OnCreate(CREATESTRUCT& window);
  void OnDisplayRuler();
  void OnUpdateDisplayRuler(CCmdUI& ui);

  RulerBar ruler_;
  bool is_ruler_shown_ = false;
};

}  // namespace mailapp
