// For tests: texts written as strings, and an inline object that only has a name.
//
//   \n \t \f   a line end, a tab, a page break        >  a quotation mark record
//   |          a list end                             ^  a hanging tab
//   {1} to {5} the kind of what follows               @  an object on a line of its own
#pragma once

#include <string>
#include <string_view>

#include "mailapp/editor/model/text_model.h"

namespace mailapp {

class SampleObject : public InlineObject, public message::PostedPart {
 public:
  explicit SampleObject(ObjectType type = ObjectType::kLine, std::string name = "object")
      : InlineObject(type), name_(std::move(name)) {}
  static std::unique_ptr<SampleObject> EndOf(const InlineObject& opening) {
    auto end = std::make_unique<SampleObject>(ObjectType::kSectionEnd);
    end->set_id(opening.id());
    return end;
  }

  bool GuardsSection() const override { return true; }
  Text GetText() const override { return {name_}; }
  std::unique_ptr<InlineObject> Clone(TextModel&, bool) const override {
    return std::make_unique<SampleObject>(type(), name_);
  }
  PostedPart* GetPostedPart() override { return type() == ObjectType::kFile ? this : nullptr; }
  message::PostedSize Size() const override { return {}; }
  std::size_t Write(message::PostingConverter&, std::vector<message::TextBlocks>&,
                    const message::LineWriter::Limits&) override {
    return 0;
  }

 private:
  std::string name_;
};

inline constexpr std::pair<char, RecordType> kSampleCodes[] = {
    {'\n', RecordType::kLineEnd},   {'\t', RecordType::kTab},    {'^', RecordType::kHangingTab},
    {'\f', RecordType::kPageBreak}, {'|', RecordType::kListEnd}, {'>', RecordType::kQuoteMark},
    {'@', RecordType::kLineObject},
};

// At the cursor.
inline void InsertSample(TextModel& text, std::string_view sample) {
  for (std::size_t at = 0; at < sample.size(); ++at) {
    const auto* const code = std::ranges::find(kSampleCodes, sample[at], &std::pair<char, RecordType>::first);
    if (sample[at] == '{') {
      text.set_kind(BlockKind(sample[at + 1] - '0'));
      at += 2;
    } else if (sample[at] == '@') {
      text.InsertObject(std::make_unique<SampleObject>());
    } else if (code != std::end(kSampleCodes)) {
      text.InsertCode(code->second);
    } else {
      text.InsertText(sample.substr(at, 1));
    }
  }
  text.set_kind(BlockKind::kPlain);
}

// A literal shows as its number in brackets, a link as its text in brackets.
inline std::string AsSample(const TextModel& text) {
  std::string sample;
  BlockKind kind = BlockKind::kPlain;
  for (const TextRecord& record : text.Records()) {
    if (record.kind() != kind) sample += "{" + std::to_string(int(kind = record.kind())) + "}";
    const auto* const code = std::ranges::find(kSampleCodes, record.type, &std::pair<char, RecordType>::second);
    if (code != std::end(kSampleCodes))
      sample += code->first;
    else if (record.is_text())
      sample += record.text;
    else
      sample +=
          "[" + (record.object ? record.object->GetText().text : std::to_string(std::uint8_t(record.text[0]))) + "]";
  }
  return sample;
}

}  // namespace mailapp
