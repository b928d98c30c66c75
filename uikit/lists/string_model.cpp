/*
 * Keeps the texts of a list's rows beside their keys and builds the keys that bound a search in
 * the index. StringListModel is one block: it holds the texts and hands comparing and key making
 * to its StringModel. PlaceRecord turns a key into a text through ReadRow and inserts it in sorted
 * position. TextListModel works on a key column with the lower-case beginning of the text, stored
 * backwards, and compares, bounds and groups by it.
 */
#include "uikit/lists/string_model.h"

#include <algorithm>

#include "platform/base/letters.h"

namespace uikit {

// ---- A block

void StringListModel::RemoveAt(int row) {
  RowArray::RemoveAt(row);
  // texts_ runs parallel to the rows of RowArray, so a removal has to happen in both.
  texts_.erase(texts_.begin() + row);
}
void StringListModel::Clear() {
  RowArray::Clear();
  texts_.clear();
}
int StringListModel::CompareRecords(std::string_view a, std::string_view b) const {
  return model_.CompareRecords(a, b);
}
int StringListModel::CompareKeyText(std::string_view text) const { return model_.CompareKeyText(*this, text); }
bool StringListModel::Yield() { return model_.ContinueLoading(); }
core::IndexedFile* StringListModel::File() const { return model_.owner(); }
unsigned StringListModel::IndexNumber() const { return model_.IndexNumber(); }
size_t StringListModel::RecordSize() const { return model_.RecordSize(); }
void StringListModel::SetRangeKey(std::string& key, int cursor, bool lowest) const {
  model_.SetRangeKey(key, cursor, lowest);
}
void StringListModel::MakeKey(std::string_view from, bool is_text, std::string& key, int cursor, bool lowest) const {
  model_.MakeKey(from, is_text, key, cursor, lowest);
}

std::optional<RowArray::Place> StringListModel::PlaceRecord(const std::string& key) {
  std::optional<std::string> text = model_.ReadRow(key);
  if (!text) return std::nullopt;
  // InsertPosition gives -1 when all texts sort before the new one, which then goes to the end.
  const int place = model_.InsertPosition(*this, *text), row = place < 0 ? count() : place;
  texts_.insert(texts_.begin() + row, std::move(*text));
  return Place{row};
}

// ---- Any texts

std::string StringModel::RowName(const RowArray& node, int row) const {
  return static_cast<const StringListModel&>(node).text(row);
}

int StringModel::CompareText(std::string_view a, std::string_view b) const { return CompareNoCase(a, b); }

int StringModel::InsertPosition(const RowArray& node, std::string_view text) const {
  int first = 0, last = node.count();
  // Halving works only while the texts stand in CompareText order. It ends at the first of several
  // equal texts, so a new one lands before its equals.
  while (first < last) {
    const int middle = (first + last) / 2;
    if (CompareText(static_cast<const StringListModel&>(node).text(middle), text) < 0)
      first = middle + 1;
    else
      last = middle;
  }
  return first < node.count() ? first : -1;
}

void StringModel::SetRangeKey(std::string& key, int, bool lowest) const {
  key.assign(record_size_, lowest ? '\0' : '\xFF');
}
void StringModel::MakeKey(std::string_view, bool, std::string& key, int, bool lowest) const {
  key.assign(record_size_, lowest ? '\0' : '\xFF');
}

// ---- Texts by their beginning

std::string TextListModel::KeyColumn(std::string_view text) const {
  std::string column(length_, '\0');
  // The first letter goes last: with length_ 4, "Abcdef" becomes "dcba", and "Ab" becomes two zero
  // bytes followed by "ba".
  for (size_t i = 0; i < std::min(length_, text.size()); i++) column[length_ - 1 - i] = ToLower(text[i]);
  return column;
}

void TextListModel::SetRangeKey(std::string& key, int, bool lowest) const {
  // Saved first, as assign overwrites the whole key. The filler around the column then makes a
  // lower or an upper bound for it.
  const std::string column = key.substr(column_, length_);
  key.assign(RecordSize(), lowest ? '\0' : '\xFF');
  key.replace(column_, length_, column);
}

void TextListModel::MakeKey(std::string_view from, bool is_text, std::string& key, int, bool lowest) const {
  key.assign(RecordSize(), lowest ? '\0' : '\xFF');
  key.replace(column_, length_, is_text ? KeyColumn(from) : std::string(from.substr(column_, length_)));
}

int TextListModel::CompareRecords(std::string_view a, std::string_view b) const {
  // Going from the last byte back means from the text's first letter onwards. BYTE puts characters
  // above 127 after the plain letters even where char is signed.
  for (size_t i = column_ + length_; i-- > column_;)
    if (a[i] != b[i]) return BYTE(a[i]) > BYTE(b[i]) ? 1 : -1;
  return 0;
}

int TextListModel::CompareKeyText(const RowArray& node, std::string_view text) const {
  std::string key;
  MakeKey(text, true, key, 0, true);
  return CompareRecords(node.key(0), key);
}

int TextListModel::ComparePrefix(std::string_view text, std::string_view prefix) const {
  return CompareNoCase(text, prefix);
}

int TextListModel::LetterOfKey(std::string_view key, bool is_text) const {
  if (!is_text) key = key.substr(column_ + length_ - 1, 1);
  const char first = key.empty() ? '\0' : ToLower(key[0]);
  // 'c' gives 2; digits and an empty text fall to 0, and whatever lies above 'z' to 25.
  return std::clamp(BYTE(first), BYTE{'a'}, BYTE{'z'}) - 'a';
}

int TextListModel::LetterOfNode(const RowArray& node) const { return LetterOfKey(node.key(0), false); }

}  // namespace uikit
