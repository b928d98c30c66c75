// A document whose windows may be minimized to icons.
#pragma once

#include "platform/frame/document.h"
#include "uikit/namespace.h"

namespace uikit {

class XMDIDocument : public CDocument {
 protected:
  bool IsShown(const CView& view) const override;  // also in an icon
};

}  // namespace uikit
