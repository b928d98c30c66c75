/*
 * Shows links within a line and follows them. A marker draws itself as a button and gets its URL
 * from the text behind it at the moment it is needed; an explicit link draws its own text and
 * carries its target along. Each word of an explicit link is an object of its own, tied to the
 * others by the shared target. Clicks and buttons both end in RunCommand, which chooses by scheme
 * between a new message, news, a part of the same letter and the Save URL dialog.
 */
#include "mailapp/display/links/link_part.h"

#include "core/base/prompts.h"
#include "core/base/text.h"
#include "mailapp/display/links/collect_urls.h"
#include "mailapp/display/links/open_url.h"
#include "mailapp/display/links/save_url_dialog.h"
#include "mailapp/display/links/strings.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"
#include "message/html/url.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

// Only so much of a target is parsed to see whether it has a scheme, however long it is.
constexpr std::size_t kLongestScheme = 64;

bool AskToOpenEnclosedFile() {
  return core::GetPrompts().Show({.icon = core::Alert::Icon::kQuestion,
                                  .title = LoadString(text::kFetchUrl),
                                  .lines = {LoadString(text::kLinkToEnclosedFile)},
                                  .buttons = core::Alert::Buttons::kYesNo,
                                  .second_is_default = true}) == core::kYes;
}

}  // namespace

LinkPart::LinkPart(std::string_view scheme, const UrlPrefix& prefix)
    : PartView(ObjectType::kLink), text_(scheme), is_bracketed_(prefix.is_bracketed) {}

LinkPart::LinkPart(std::string_view shown, message::SharedLink target)
    : PartView(ObjectType::kLink), text_(shown), target_(std::move(target)), is_explicit_(true) {
  state_.anchor = target_.empty() || target_.view().starts_with('#');
  // A target without a scheme, such as "b.htm", counts as unresolved until GetLinkState finds a
  // part that it leads to.
  state_.unresolved = !state_.anchor && message::ParseUrl(target_.view().substr(0, kLongestScheme)).scheme.empty();
}

std::string LinkPart::GetTarget() const { return state_.anchor ? "" : std::string(core::Trim(target_)); }

bool LinkPart::BelongsTo(const LinkPart& other) const {
  // Compares where the characters lie, not what they are: two links with equal targets stay apart,
  // and the words of one must share the same buffer. An empty target belongs to nothing, not even
  // to itself.
  return !target_.empty() && target_.view().data() == other.target_.view().data();
}

std::string LinkPart::GetUrl() const { return is_explicit_ ? GetTarget() : ContinueUrl(*model(), *this); }

std::vector<ButtonInfo> LinkPart::GetButtons() const {
  if (is_explicit_) return {};
  return {{text_, part_command::kFollowLink}};
}

SIZE LinkPart::Measure(uikit::DrawContext& context) {
  const SIZE size = context.GetTextExtent(text_);
  ascent_ = context.GetTextMetrics().value_or(TEXTMETRIC()).tmAscent;
  // Only markers have a button, so front() must not be reached for an explicit link. Draw relies
  // on this size and on ascent_, so measuring comes first.
  if (!is_explicit_ && !context.IsPrinting()) buttons().front()->SetSize(size, GetCurrentFont(context.dc()), true);
  return size;
}

void LinkPart::Draw(uikit::DrawContext& context, POINT origin, bool selected) {
  // Puts the text on the base line of its line: with a base of 20 and an ascent of 12 it moves
  // down by 8. It never moves above the origin.
  const POINT corner{origin.x, origin.y + std::max(line_base() - ascent_, 0)};
  if (is_explicit_ || selected || context.IsPrinting())
    context.TextOut(corner.x, corner.y, text_);
  else
    buttons().front()->Draw(context, corner);
}

bool LinkPart::RunCommand(unsigned, const PartContext& context) {
  // Without a colon, npos + 1 is 0 and the scheme is empty, so the URL passes the comparisons and
  // ends in the dialog.
  const std::string url = GetUrl(), scheme = core::ToLower(url.substr(0, url.find(':') + 1));
  const std::string_view rest = AfterScheme(url);
  if (scheme == "mailto:") {
    OpenMailtoUrl(context.host, rest);
    return false;
  }
  // When the news URL can't be opened this way, it goes on to the dialog like any other.
  if (scheme == "news:" && OpenNewsUrl(context.host, rest)) return false;
  const bool by_content_id = scheme == "cid:";
  // Parts are asked for a content ID without scheme or escapes, but for other references by the
  // whole URL. They are first asked with false, and get true only after the user has agreed; if he
  // declines, the dialog follows.
  const std::string reference = by_content_id ? UnescapeUrl(rest) : url;
  // The link may read like an address on the internet.
  if (is_explicit_ && model()->OfferUrl(reference, by_content_id, false) && AskToOpenEnclosedFile() &&
      model()->OfferUrl(reference, by_content_id, true))
    return false;
  ShowSaveUrlDialog(context.owner(), context.host, UrlCount::kOne, {url});
  return false;
}

bool LinkPart::OnClick(EView& view) {
  if (state_.anchor) return false;
  // All words of the link change to visited together, this one included.
  for (const auto& object : model()->objects()) {
    auto* const word = dynamic_cast<LinkPart*>(object.get());
    if (!word || !word->BelongsTo(*this)) continue;
    word->state_.visited = true;
    word->RequestRelayout();
  }
  return RunCommand(part_command::kFollowLink, PartContext::Of(view));
}

bool LinkPart::SetCursor(POINT point) {
  if (!is_explicit_) return PartView::SetCursor(point);
  if (!state_.anchor) ::SetCursor(LoadCursor(IDC_HAND));
  return !state_.anchor;
}

// The parts are asked here, since only the links in sight need their answer. There may be thousands of both.
std::optional<InlineObject::LinkState> LinkPart::GetLinkState() const {
  if (!is_explicit_) return std::nullopt;
  LinkState state = state_;
  // The answer is kept until the number of objects changes, as parts may come in after the link.
  // It starts at 0, and this link is itself an object, so the first call asks.
  if (state.unresolved && model() && model()->objects().size() != asked_objects_) {
    asked_objects_ = model()->objects().size();
    leads_to_part_ = model()->OfferUrl(target_, false, false);
  }
  // Only the copy is changed. state_ keeps its value, so the link can become unresolved again when
  // its part has gone.
  state.unresolved = state.unresolved && !leads_to_part_;
  return state;
}

std::unique_ptr<InlineObject> LinkPart::Clone(TextModel& target, bool) const {
  if (target.settings().writer_text) return nullptr;
  auto copy = is_explicit_ ? std::make_unique<LinkPart>(text_, target_)
                           : std::make_unique<LinkPart>(text_, UrlPrefix{.is_bracketed = is_bracketed_});
  // The visited mark goes along, but not the kept answer of the parts: the copy asks those of its
  // own text.
  copy->state_ = state_;
  return copy;
}

}  // namespace mailapp
