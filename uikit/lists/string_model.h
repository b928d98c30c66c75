// Lists whose rows are texts, made of the records that an index leads to.
//
//   class Names : public TextListModel {
//     std::optional<std::string> ReadRow(const std::string& key) override;   nothing: no row
//   };
//   Names names(&file, 8, 14, 4, 10);   index 8 has keys of 14 bytes, 4 to 13 of them hold the name's beginning
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/lists/list_model.h"

namespace uikit {

class StringModel;

// A block with its rows' texts.
class StringListModel : public RowArray {
 public:
  explicit StringListModel(StringModel& model, unsigned flags = 0) : RowArray(flags), model_(model) {}

  const std::string& text(int row) const { return texts_[size_t(row)]; }
  void SetText(int row, std::string text) { texts_[size_t(row)] = std::move(text); }

  void RemoveAt(int row) override;
  void Clear() override;
  int CompareRecords(std::string_view a, std::string_view b) const override;
  int CompareKeyText(std::string_view text) const override;

 protected:
  bool Yield() override;
  core::IndexedFile* File() const override;
  unsigned IndexNumber() const override;
  size_t RecordSize() const override;
  void SetRangeKey(std::string& key, int cursor, bool lowest) const override;
  void MakeKey(std::string_view from, bool is_text, std::string& key, int cursor, bool lowest) const override;
  std::optional<Place> PlaceRecord(const std::string& key) override;

  StringModel& model_;

 private:
  std::vector<std::string> texts_;
};

class StringModel : public ListModel {
 public:
  StringModel(core::IndexedFile* owner, unsigned index, size_t record_size)
      : owner_(owner), index_(index), record_size_(record_size) {}

  core::IndexedFile* owner() const { return owner_; }
  unsigned IndexNumber() const { return index_; }
  size_t RecordSize() const { return record_size_; }

  std::string RowName(const RowArray& node, int row) const override;
  // The node's first row that doesn't sort before the text; -1: none.
  int InsertPosition(const RowArray& node, std::string_view text) const;
  virtual int CompareText(std::string_view a, std::string_view b) const;  // without case
  // Of two rows' keys. Rows of one block are equal here, and stand in the order of their texts.
  virtual int CompareRecords(std::string_view, std::string_view) const { return 0; }

 protected:
  friend StringListModel;

  void SetOwner(core::IndexedFile* owner) { owner_ = owner; }
  std::unique_ptr<RowArray> NewNode() override { return std::make_unique<StringListModel>(*this); }
  virtual std::optional<std::string> ReadRow(const std::string& key) = 0;
  virtual int CompareKeyText(const RowArray&, std::string_view) const { return 0; }
  virtual void SetRangeKey(std::string& key, int cursor, bool lowest) const;
  virtual void MakeKey(std::string_view from, bool is_text, std::string& key, int cursor, bool lowest) const;

 private:
  core::IndexedFile* owner_;
  unsigned index_;
  size_t record_size_;
};

// Its index is ordered by the beginning of the texts: a column of the key holds that in small letters, last first.
class TextListModel : public StringModel {
 public:
  TextListModel(core::IndexedFile* owner, unsigned index, size_t record_size, size_t column, size_t length)
      : StringModel(owner, index, record_size), column_(column), length_(length) {}

  int CompareRecords(std::string_view a, std::string_view b) const override;
  std::string KeyColumn(std::string_view text) const;  // as it stands in the key

 protected:
  int LetterOfKey(std::string_view key, bool is_text) const override;
  int LetterOfNode(const RowArray& node) const override;
  int CompareKeyText(const RowArray& node, std::string_view text) const override;
  int ComparePrefix(std::string_view text, std::string_view prefix) const override;
  void SetRangeKey(std::string& key, int cursor, bool lowest) const override;
  void MakeKey(std::string_view from, bool is_text, std::string& key, int cursor, bool lowest) const override;

 private:
  size_t column_, length_;
};

}  // namespace uikit
