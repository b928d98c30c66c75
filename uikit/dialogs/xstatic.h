// A text that is bound to its dialog. With `own_paint` it changes without flickering, for lines that change often.
#pragma once

#include <string>
#include <string_view>

#include "platform/frame/control_objects.h"
#include "uikit/dialogs/control_binding.h"

namespace uikit {

struct StaticOptions {
  bool center = false;     // with own_paint
  bool own_paint = false;  // the window itself has no text
};

class XStatic : public CStatic, public ControlBinding {
 public:
  XStatic() = default;
  XStatic(FieldOwner& owner, unsigned id, const StaticOptions& options = {})
      : ControlBinding(owner, id), options_(options) {}

  void SetText(std::string_view text);
  std::string GetText() const;  // without trailing blanks

  void Exchange(CDataExchange* exchange) override;
  const MessageMap& Messages() override;

 private:
  bool OnEraseBkgnd(HDC dc);
  void OnPaint();

  StaticOptions options_;
  std::string text_;
};

}  // namespace uikit
