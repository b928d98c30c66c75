#include "platform/dialogs/dialog.h"

namespace {

constexpr WORD kNumberFollows = 0xFFFF;

class Writer {
 public:
  void Word(int value) {
    bytes.push_back(BYTE(value));
    bytes.push_back(BYTE(value >> 8));
  }
  void Long(DWORD value) {
    Word(WORD(value));
    Word(WORD(value >> 16));
  }
  void Text(std::string_view text) {
    for (char c : text) Word(BYTE(c));
    Word(0);
  }
  void Name(const DialogTemplate::Name& name) {
    if (!name.number) return Text(name.text);
    Word(kNumberFollows);
    Word(name.number);
  }
  void Align() { bytes.resize((bytes.size() + 3) / 4 * 4); }

  std::vector<BYTE> bytes;
};

// Reading past the end gives zeros and marks the reader as failed.
class Reader {
 public:
  explicit Reader(std::span<const BYTE> bytes) : bytes_(bytes) {}
  bool Failed() const { return failed_; }

  WORD Word() {
    if (bytes_.size() - at_ < 2) {
      failed_ = true;
      return 0;
    }
    at_ += 2;
    return WORD(bytes_[at_ - 2] | bytes_[at_ - 1] << 8);
  }
  int Place() { return std::int16_t(Word()); }
  DWORD Long() {
    DWORD low = Word();
    return low | DWORD(Word()) << 16;
  }
  std::string Text() {
    std::string text;
    while (WORD c = Word()) text += char(c);
    return text;
  }
  DialogTemplate::Name Name() {
    size_t start = at_;
    if (Word() == kNumberFollows) return {{}, Word()};
    at_ = start;
    return {Text(), 0};
  }
  void Skip(size_t count) {
    if (bytes_.size() - at_ < count) failed_ = true;
    at_ = std::min(at_ + count, bytes_.size());
  }
  void Align() { at_ = std::min((at_ + 3) / 4 * 4, bytes_.size()); }

 private:
  std::span<const BYTE> bytes_;
  size_t at_ = 0;
  bool failed_ = false;
};

}  // namespace

std::vector<BYTE> DialogTemplate::Write() const {
  Writer out;
  out.Long(style);
  out.Long(ex_style);
  out.Word(int(items.size()));
  for (int value : {x, y, cx, cy}) out.Word(value);
  out.Name(menu);
  out.Name(class_name);
  out.Text(title);
  if (style & DS_SETFONT) {
    out.Word(points);
    out.Text(face);
  }
  for (const Item& item : items) {
    out.Align();
    out.Long(item.style);
    out.Long(item.ex_style);
    for (int value : {item.x, item.y, item.cx, item.cy, int(item.id)}) out.Word(value);
    out.Name(item.class_name);
    out.Name(item.title);
    out.Word(0);
  }
  out.Align();
  return std::move(out.bytes);
}

std::optional<DialogTemplate> DialogTemplate::Read(std::span<const BYTE> block) {
  Reader in(block);
  DialogTemplate result;
  result.style = in.Long();
  result.ex_style = in.Long();
  int count = in.Word();
  for (int* value : {&result.x, &result.y, &result.cx, &result.cy}) *value = in.Place();
  result.menu = in.Name();
  result.class_name = in.Name();
  result.title = in.Text();
  if (result.style & DS_SETFONT) {
    result.points = in.Word();
    result.face = in.Text();
  }
  for (; count && !in.Failed(); count--) {
    Item item;
    in.Align();
    item.style = in.Long();
    item.ex_style = in.Long();
    for (int* value : {&item.x, &item.y, &item.cx, &item.cy}) *value = in.Place();
    item.id = in.Word();
    item.class_name = in.Name();
    item.title = in.Name();
    in.Skip(in.Word());
    result.items.push_back(std::move(item));
  }
  if (in.Failed()) return std::nullopt;
  return result;
}
