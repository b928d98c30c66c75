// A view that is laid out by a dialog table (with `.page` set).
#pragma once

#include "platform/frame/data_exchange.h"
#include "platform/frame/view.h"

class CFormView : public CView {
 public:
  explicit CFormView(unsigned number) : number_(number) {}

  bool Create(CREATESTRUCT window) override;
  bool PreTranslateMessage(const MSG& message) override;
  void OnInitialUpdate() override;
  void OnDraw(HDC) override {}

 private:
  unsigned number_;
};
