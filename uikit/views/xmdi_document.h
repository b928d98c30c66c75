// A document whose windows may be minimized to icons.
#pragma once

#include "platform/frame/document.h"
#include "uikit/names.h"

namespace uikit {

class XMDIDocument : public CDocument {
 public:
  void UpdateFrameCounts() override;  // a minimized window counts as well
};

}  // namespace uikit
