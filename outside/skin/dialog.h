// A window made of the skin's controls. It knows nothing of the games client, whose CTSDialog derives from it.
#pragma once

#include <string>

#include "outside/skin/bitmap_frame.h"
#include "outside/skin/form.h"
#include "platform/base/resources.h"
#include "platform/frame/dialog.h"

namespace skin {

class Dialog : public CDialog {
 public:
  enum class Placement {
    kChild,
    kPopup,       // frameless, in the middle of its owner
    kMainWindow,  // frameless, with an entry in the task bar
  };

  explicit Dialog(HWND owner = 0) { owner_ = owner; }
  ~Dialog() override;

  bool CreateHidden(Placement placement);
  std::intptr_t DoModal() override;

  // Lays the controls out again, for captions that have changed their length.
  void Rearrange();
  // A control of the form by its id; null if there is none of that class.
  template <class T>
  T* Find(unsigned id) const {
    return FromHandle<T>(GetDlgItem(id));
  }
  void SetDefaultButton(unsigned id);  // 0: none, and Enter calls OnOK
  // Takes the keyboard; while it is disabled, as during its first request, as soon as it is enabled.
  void TakeFocus();
  Form::Shape GetShape() const { return form_.shape; }
  unsigned DefaultButton() const { return default_button_; }

  virtual std::string LoadText(unsigned id) const { return LoadString(id); }
  std::string TextOf(const Caption& caption) const { return caption.id ? LoadText(caption.id) : caption.text; }
  // Paints the whole client area. Controls call it too, for what shows around their corners.
  virtual void PaintBackground(HDC dc);

  const MessageMap& Messages() override;
  bool OnCmdMsg(const Command& command) override { return CWnd::OnCmdMsg(command); }  // Control ids repeat in owners.
  bool PreTranslateMessage(const MSG& message) override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  // Called once for each window, before OnInitDialog.
  virtual Form Layout() = 0;
  // The window that holds a child; a pop-up's owner.
  virtual HWND Host(Form::Shape) const { return owner_; }
  virtual void OnWindowRegionFailed() {}

  LRESULT OnInit(WPARAM, LPARAM) override;
  void OnPaint();
  void OnSetFocus(HWND);

 private:
  friend class Control;

  void CreateControls(const Item& item, bool hidden);
  void PaintBehind(HWND child, HDC dc);
  void OnEnabled();
  void RestoreFocus();

  Form form_;
  CTSBitmapFrame skin_;
  unsigned default_button_ = 0;
  HWND last_focus_ = 0;
  bool wants_focus_ = false;
};

}  // namespace skin
