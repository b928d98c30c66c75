// A drag of messages or articles out of a list.
#pragma once

#include <optional>

#include "mailapp/drag/drag_data.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/shell/lists/operation_list.h"

namespace mailapp {

class ItemDrag : public DragData {
 public:
  // Most presses are clicks, so the items are only fetched when somebody asks.
  using Fetch = std::function<ItemPtrs()>;
  ItemDrag(DragKind kind, Fetch fetch) : DragData(kind), fetch_(std::move(fetch)) {}

  // The main frame takes the mouse. The rectangle is in the source's client area.
  static void Start(std::shared_ptr<ItemDrag> drag, HWND source, const RECT& rect);

  const ItemPtrs& items() const;
  const CopiedItems* GetText() override;

 protected:
  unsigned CursorFor(DragEffect effect) const override;

 private:
  const Fetch fetch_;
  mutable std::optional<ItemPtrs> items_;
  std::optional<CopiedItems> text_;
};

}  // namespace mailapp
