// What a text does with all of its inline objects.
#include <algorithm>

#include "mailapp/editor/model/text_model.h"

namespace mailapp {

void TextModel::AttachObjects(EView& view) {
  view_ = &view;
  for (const auto& object : objects_) object->Attach(view);
}

void TextModel::DetachObjects() {
  view_ = nullptr;
  for (const auto& object : objects_) object->Detach();
}

void TextModel::Invalidate(const InlineObject& object) {
  // An object of another model is ignored, since its offset would point into the wrong text. An
  // object takes up one offset.
  if (object.model() == this) Notify({TextChange::kObjectSize, object.offset(), 1, 1});
}

void TextModel::CheckObjectsInBand(int top, int bottom, int painted_top, int painted_bottom) {
  for (const auto& object : objects_) object->HideIfOutside(top, bottom, painted_top, painted_bottom);
}

std::optional<std::string> TextModel::AskObjects(bool with_mime) const {
  for (const auto& object : objects_)
    if (std::optional<std::string> warning = object->GetPostingWarning(with_mime)) return warning;
  return {};
}

bool TextModel::OfferUrl(std::string_view reference, bool by_content_id, bool activate) {
  // The object that answers may change the text, but then the search is over.
  return std::ranges::any_of(
      objects_, [&](const auto& object) { return object->FindByReference(reference, by_content_id, activate); });
}

TextOffset TextModel::LimitedTotal() const {
  for (const auto& object : objects_)
    if (object->type() == ObjectType::kFormfeed) return object->offset() + 1;
  return size();
}

bool TextModel::PageObjectToRecord(TextOffset offset) {
  // An offset such as kTextEnd means the last visible place. Without a form feed object that is
  // the text's last character, which the check below turns down.
  if (offset >= size()) offset = LimitedTotal() - 1;
  const InlineObject* const object = ObjectAtOffset(offset);
  if (!object || object->type() != ObjectType::kFormfeed) return false;
  PageObjectsToRecords(offset, offset + 1);
  return true;
}

// Only a reader's text has them, so there is nothing to undo.
void TextModel::PageObjectsToRecords(TextOffset begin, TextOffset end) {
  Objects pages, others;
  for (auto& object : objects_) {
    const bool is_page = object->type() == ObjectType::kFormfeed && object->offset() >= begin && object->offset() < end;
    (is_page ? pages : others).push_back(std::move(object));
  }
  // The loop left null pointers behind, so the list is replaced before observers are notified and
  // might read it. The pages stay alive in their own list until the function ends.
  objects_ = std::move(others);
  for (const auto& page : pages) {
    const TextOffset offset = page->offset();
    if (view_) page->Detach();
    // One character replaces the object and keeps its attributes, so other offsets stay valid.
    store_.Overwrite(offset, "\f", StyleNumber(RecordType::kPageBreak, At(offset)->attributes));
    Notify({TextChange::kContent, offset, 1, 1});
  }
}

}  // namespace mailapp
