/*
 * Builds the text of a multipart body and lets the user switch between alternatives.
 * MakeMultipartView picks a view by subtype; the view's AddChild returns the text that a child is
 * written to, and Finish completes the body. Most children go straight into the body, but each
 * alternative is collected in a model of its own, because the best is known only at the end.
 * Finish moves that one into the body, behind a MultipartPart that keeps the others. When the user
 * chooses another, Switch puts the shown text back into its model and moves the new one out.
 */
#include "mailapp/display/parts/multipart_part.h"

#include <algorithm>
#include <utility>

#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/alternatives_dialog.h"
#include "mailapp/display/parts/message_part.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/parts/section_part.h"
#include "mailapp/display/parts/strings.h"
#include "message/body/media_types.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

using core::EqualsNoCase;
using message::DisplayText;
using Text = const std::string&;

constexpr unsigned kAlternativesIcon = 1823;
constexpr std::size_t kMostButtons = 3, kLongestButtonName = 17;

std::string Described(std::string name, const std::string& description) {
  return description.empty() ? name : name + ": " + description;
}

// A quotation and a text that is written show the contents alone.
bool ShowsStructure(const TextModel& text) { return text.TakesViews() && !text.settings().writer_text; }

// Does nothing in a text without structure, so the views can call it without asking first.
void InsertCaption(TextModel& text, std::string line, std::optional<std::uint32_t> id = {}) {
  if (ShowsStructure(text))
    InsertPart(text, std::make_unique<TextLinePart>(std::move(line), id), RecordType::kPageObject);
}

// Holds the body by reference, so the text must outlive the view.
class ModelView : public message::MultipartView {
 public:
  explicit ModelView(TextModel& text) : MultipartView(text), body_(text) {}

 protected:
  TextModel& body_;
};

class ParallelView : public ModelView {
 public:
  using ModelView::ModelView;

  DisplayText* AddChild(Text, Text, Text description, Text) override {
    InsertCaption(body_, Described(LoadString(text::kParallelTitle), description));
    return &body_;
  }
  // The empty result means that no signature is reported, whereas AlternativesView returns the
  // place of one.
  std::optional<std::size_t> Finish() override {
    InsertCaption(body_, LoadString(text::kEndOfMultipart) + LoadString(text::kParallelTitle));
    return {};
  }
};

class DigestView : public ModelView {
 public:
  // The count marks where this digest begins, so that Finish skips the objects that stood in the
  // body before it.
  explicit DigestView(TextModel& text) : ModelView(text), objects_before_(text.objects().size()) {}

  // Messages bring their own heading as a MessagePart, so only children of other types need a
  // caption.
  DisplayText* AddChild(Text type, Text subtype, Text description, Text) override {
    if (!EqualsNoCase(type, "message") || !(EqualsNoCase(subtype, "rfc822") || EqualsNoCase(subtype, "news")))
      InsertCaption(body_, Described(LoadString(text::kDigestTitle), description));
    return &body_;
  }

  // The entries of a digest within this one have their numbers already.
  std::optional<std::size_t> Finish() override {
    // The entries are collected first because each number needs the total. The limit on the start
    // keeps subspan within its range if the body has fewer objects now than at the beginning.
    std::vector<MessagePart*> entries;
    for (const auto& object : body_.objects().subspan(std::min(objects_before_, body_.objects().size())))
      if (auto* part = dynamic_cast<MessagePart*>(object.get()); part && part->AwaitsDigestPosition())
        entries.push_back(part);
    // Every entry takes the id of the first, by which GoToEntry recognises them as one digest.
    // Three entries become 1/3, 2/3 and 3/3.
    for (std::size_t i = 0; i < entries.size(); ++i)
      entries[i]->SetDigestPosition(entries.front()->id(), i + 1, entries.size());
    // MessagePart::Finish left the entries without an end. It is inserted after the loop over the
    // objects, as it may add to the list that the loop walks through.
    if (!entries.empty()) entries.back()->InsertEnd();
    return {};
  }

 private:
  std::size_t objects_before_;
};

// The first part only says which version of PGP was used.
class PgpEncryptedView : public ModelView {
 public:
  using ModelView::ModelView;

  // Both names must match, in upper or lower case. Other children, such as the encrypted data, go
  // to the body.
  DisplayText* AddChild(Text type, Text subtype, Text, Text) override {
    return EqualsNoCase(type, "application") && EqualsNoCase(subtype, "pgp-encrypted") ? nullptr : &body_;
  }
};

// Whether there is anything to read. Empty HTML texts still have their frame, and often a blank that can't be broken.
bool SaysAnything(const TextModel& text) {
  constexpr std::string_view kBlanks = " \xA0";
  // One record is enough. A text record counts if it has a character other than the two blanks, so
  // an empty one doesn't. An open section and a section's end are mere frame, but a collapsed
  // section counts, as do other objects and literals.
  for (const TextRecord& record : text.Records()) {
    const auto* const section = dynamic_cast<const SectionPart*>(record.object);
    const bool is_frame =
        record.object && (section ? section->IsExpanded() : record.object->type() == ObjectType::kSectionEnd);
    if (record.is_text() ? record.text.find_first_not_of(kBlanks) != record.text.npos
                         : record.type == RecordType::kLiteral || (record.object && !is_frame))
      return true;
  }
  return false;
}

// alternatives_ and signatures_ grow together in AddChild, so one index, such as choice_, fits
// both.
class AlternativesView : public ModelView {
 public:
  explicit AlternativesView(TextModel& text) : ModelView(text), shows_choice_(ShowsStructure(text)) {}

  // The returned pointer stays valid when the vector grows, since the model itself is held by a
  // unique_ptr and doesn't move.
  DisplayText* AddChild(Text type, Text subtype, Text description, Text) override {
    alternatives_.push_back({type, subtype, description, MakeInnerModel(body_)});
    signatures_.emplace_back();
    return alternatives_.back().text.get();
  }

  void EndChild(bool loses_html, std::optional<std::size_t> signature) override {
    // Stored before the check for an empty text, because Finish may still show such an alternative
    // if there is nothing better.
    signatures_.back() = signature;
    // Newsletters often come with an empty plain text, and invitations with nothing but their date.
    if (!SaysAnything(*alternatives_.back().text)) return;
    // Later alternatives replace earlier ones. An empty text never gets here and so doesn't set
    // saw_text_: after a blank plain text, HTML still counts as the first text and is shown even
    // if it loses something.
    if (IsBetter(alternatives_.back(), loses_html)) choice_ = alternatives_.size() - 1;
  }

  std::optional<std::size_t> Finish() override {
    if (alternatives_.empty()) return {};
    // With no choice the last one is shown: of a GIF and a PDF, index 1, the PDF.
    const std::size_t shown = choice_.value_or(alternatives_.size() - 1);
    // Read before anything is inserted, as that moves the cursor. The MultipartPart takes one
    // place before the text, which the bool adds as 1.
    const TextOffset start = body_.cursor() + shows_choice_;
    if (shows_choice_) {
      MultipartPart::Insert(body_, std::make_unique<MultipartPart>(std::move(alternatives_), shown));
    } else {
      body_.MoveFrom(*alternatives_[shown].text);
      EndLastLine(body_, start);
    }
    // The signature was counted within its own text. With the cursor at 10 and a signature at 30,
    // the result is 10 + 1 + 30 = 41 behind a choice, and 40 without one.
    return signatures_[shown] ? std::optional(start + *signatures_[shown]) : std::nullopt;
  }

 private:
  // Whether this alternative is to be shown rather than those before it.
  bool IsBetter(const MultipartPart::Alternative& alternative, bool loses_html) {
    // A nested multipart is preferred to what came before it, while images and other files never
    // are.
    if (!EqualsNoCase(alternative.type, "text")) return EqualsNoCase(alternative.type, "multipart");
    const bool is_first_text = !std::exchange(saw_text_, true);
    const bool is_formatted =
        EqualsNoCase(alternative.subtype, "html") || EqualsNoCase(alternative.subtype, "enriched");
    // Plain text wins even over earlier HTML. HTML and enriched text win only if they lose
    // nothing, and another subtype, such as a calendar, only as the first text.
    return is_first_text || EqualsNoCase(alternative.subtype, "plain") || (is_formatted && !loses_html);
  }

  const bool shows_choice_;
  std::vector<MultipartPart::Alternative> alternatives_;
  std::vector<std::optional<std::size_t>> signatures_;  // each within its own text
  std::optional<std::size_t> choice_;
  bool saw_text_ = false;
};

}  // namespace

// Other subtypes, and encrypted bodies with another protocol, get the base class, which adds no
// captions or choice of ours.
std::unique_ptr<message::MultipartView> MakeMultipartView(TextModel& text, const message::MultipartInfo& info) {
  if (EqualsNoCase(info.subtype, "alternative")) return std::make_unique<AlternativesView>(text);
  if (EqualsNoCase(info.subtype, "digest")) return std::make_unique<DigestView>(text);
  if (EqualsNoCase(info.subtype, "parallel")) return std::make_unique<ParallelView>(text);
  if (EqualsNoCase(info.subtype, "encrypted") && EqualsNoCase(info.protocol, "application/pgp-encrypted"))
    return std::make_unique<PgpEncryptedView>(text);
  return std::make_unique<message::MultipartView>(text);
}

TextLinePart::TextLinePart(std::string line, std::optional<std::uint32_t> id)
    : LinePart(ObjectType::kTextLine), line_(std::move(line)) {
  if (id) set_id(*id);
}

std::unique_ptr<InlineObject> TextLinePart::Clone(TextModel& target, bool) const {
  if (target.settings().is_clipboard || target.settings().writer_text) return nullptr;
  return std::make_unique<TextLinePart>(line_, id());
}

MultipartPart::MultipartPart(std::vector<Alternative> alternatives, std::size_t shown)
    : LinePart(ObjectType::kMultipart), alternatives_(std::move(alternatives)), current_(shown) {}

// The order of the calls makes the order in the text: part, alternative, end line. The move leaves
// the shown alternative's own model empty, and the end line gets the part's id so that Switch can
// find it.
void MultipartPart::Insert(TextModel& text, std::unique_ptr<MultipartPart> part) {
  MultipartPart& inserted = InsertPart(text, std::move(part), RecordType::kPageObject);
  text.MoveFrom(*inserted.alternatives_[inserted.current_].text);
  auto end = std::make_unique<TextLinePart>(LoadString(text::kEndOfMultipart) + LoadString(text::kAlternativesTitle),
                                            inserted.id());
  InsertPart(text, std::move(end), RecordType::kPageObject);
}

// An index that is shown already or out of range changes nothing.
bool MultipartPart::Switch(std::size_t index) {
  if (index == current_ || index >= alternatives_.size()) return false;
  TextModel& body = *model();
  const auto after = ObjectsAfter();
  // The id tells this part's end from that of a multipart nested in the alternative. If the end is
  // missing, everything up to the end of the text counts as shown.
  const auto end = std::ranges::find(after, id(), &InlineObject::id);
  // Takes what lies between the part and its end line: with the part at 10 and the line at 60,
  // from 11 up to 60. This must come before current_ changes, or the text would go into the wrong
  // model.
  alternatives_[current_].text->MoveFrom(body, {offset() + 1, end == after.end() ? kTextEnd : (*end)->offset()});
  current_ = index;
  // Back to the place right behind the part, so that the new text lands where the old one was.
  body.Seek(offset() + 1);
  body.MoveFrom(*alternatives_[current_].text);
  RequestRelayout();
  return true;
}

std::vector<std::string> MultipartPart::AlternativeNames() const {
  std::vector<std::string> names;
  for (const Alternative& alternative : alternatives_)
    names.push_back(
        Described(message::DescribeMediaType(alternative.type, alternative.subtype), alternative.description));
  return names;
}

// Otherwise a single button opens a dialog. One alternative that isn't text, has a description or
// a long name is enough for that.
bool MultipartPart::HasButtonForEach() const {
  const auto is_plain_choice = [](const Alternative& alternative) {
    return EqualsNoCase(alternative.type, "text") && alternative.description.empty() &&
           message::DescribeMediaType(alternative.type, alternative.subtype).size() <= kLongestButtonName;
  };
  return alternatives_.size() <= kMostButtons && std::ranges::all_of(alternatives_, is_plain_choice);
}

LinePart::Label MultipartPart::GetLabel() const {
  return {kAlternativesIcon,
          {LoadString(text::kAlternativesTitle) +
           core::FormatRes(text::kShownAlternative, current_ + 1, alternatives_.size(), AlternativeNames()[current_])}};
}

std::vector<ButtonInfo> MultipartPart::GetButtons() const {
  if (!HasButtonForEach()) return {{text::kSelectAlternativeButton, part_command::kSelectAlternative}};
  std::vector<ButtonInfo> buttons;
  // The size is read before the button is added, so it is the index of the new one: the first gets
  // kFirstAlternative + 0. The button of the shown alternative is disabled.
  for (std::string& name : AlternativeNames())
    buttons.emplace_back(std::move(name), part_command::kFirstAlternative + unsigned(buttons.size()),
                         buttons.size() != current_);
  return buttons;
}

bool MultipartPart::RunCommand(unsigned command, const PartContext& context) {
  // The other commands stand for an index. One below kFirstAlternative wraps round to a huge
  // number, which Switch refuses.
  if (command != part_command::kSelectAlternative) return Switch(command - part_command::kFirstAlternative);
  const std::optional<std::size_t> chosen = ChooseAlternative(context.owner(), AlternativeNames(), current_);
  return chosen && Switch(*chosen);
}

std::unique_ptr<InlineObject> MultipartPart::Clone(TextModel& target, bool) const {
  if (target.settings().is_clipboard || target.settings().writer_text) return nullptr;
  std::vector<Alternative> copies;
  // The shown alternative's model is empty, and so is its copy. Its text stands in the body and
  // has to be copied with that.
  for (const Alternative& alternative : alternatives_) {
    copies.push_back({alternative.type, alternative.subtype, alternative.description, MakeInnerModel(target)});
    copies.back().text->CopyFrom(*alternative.text);
  }
  auto copy = std::make_unique<MultipartPart>(std::move(copies), current_);
  copy->set_id(id());  // The part's end finds it by its id.
  return copy;
}

}  // namespace mailapp
