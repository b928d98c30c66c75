/*
 * Lists the messages that carry all of its tags, and has those tags entered in shown_tags while it
 * exists. selector_ must be set through ShowTags, since the destructor takes out one entry for
 * each tag in it. The title is built from the tags and stored again when one of them changes.
 */
#include "mailapp/windows/boxes/doc_mail_tag.h"

#include "items/offline_mail_base.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/writers/open_writer.h"

namespace mailapp {

DocMailTag::DocMailTag(const std::string& name) : DocMailFil(kTagListSection, name, TrayKind::kTag) {
  ShowTags(ReadValues());
}

DocMailTag::DocMailTag(const std::string& name, const std::vector<std::uint32_t>& tags)
    : DocMailFil(kTagListSection, name, TrayKind::kTag) {
  WriteValues(tags);
  ShowTags(tags);
}

// Another list may show the same tags, so each has its own entries there.
DocMailTag::~DocMailTag() {
  std::vector<std::uint32_t>& shown = GetApp().mail().shown_tags;
  // erase needs find to succeed. With two lists on tag 4 the vector holds 4 twice, and one stays
  // for the other list.
  for (const std::uint32_t tag : selector_) shown.erase(std::ranges::find(shown, tag));
}

void DocMailTag::ShowTags(const std::vector<std::uint32_t>& tags) {
  selector_ = tags;
  std::ranges::copy(tags, std::back_inserter(GetApp().mail().shown_tags));
  BuildTitle();
}

void DocMailTag::BuildTitle() {
  const items::OfflineMailBase::TagLine line = GetApp().mail().FormatTags(selector_);
  WriteTitle(LoadString(text::kTagListTitle) +
             (line.text.empty() && line.has_hidden ? LoadString(text::kAccessWithdrawn) : line.text));
}

void DocMailTag::OnTagChanged(std::uint32_t tag) {
  if (std::ranges::find(selector_, tag) != selector_.end()) BuildTitle();
}

bool DocMailTag::AcceptsItem(const CView& view, const items::MessageItem& item) const {
  const auto has = [&](std::uint32_t tag) { return std::ranges::find(item.tags, tag) != item.tags.end(); };
  // With no tags all_of is true, so the base class decides alone.
  return DocMailFil::AcceptsItem(view, item) && std::ranges::all_of(selector_, has);
}

void DocMailTag::NewMessage(const std::string& path) { OpenNewMail(OwnerBox(), {.file = path, .tags = selector_}); }

unsigned DocMailTag::OwnEmptyTextId(const CView&) const { return text::kNoTaggedMail; }

}  // namespace mailapp
