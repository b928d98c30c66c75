// What a text does with all of its inline objects.
#include <algorithm>

#include "mailapp/editor/model/text_model.h"
#include "mailapp/editor/model/undo_log.h"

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
  if (offset >= size()) offset = LimitedTotal() - 1;
  const std::optional<TextRecord> record = At(offset);
  if (!record || !record->object || record->object->type() != ObjectType::kFormfeed) return false;
  const UndoLog::Group group(undo_log_);
  Seek(offset);
  Put(RecordType::kPageBreak, {}, record->attributes);
  Erase({offset + 1, offset + 2});
  return true;
}

void TextModel::PageObjectsToRecords(TextOffset offset) {
  const UndoLog::Group group(undo_log_);
  for (std::size_t index = FirstObjectFrom(offset); index < objects_.size();)
    if (!PageObjectToRecord(objects_[index]->offset())) ++index;
}

}  // namespace mailapp
