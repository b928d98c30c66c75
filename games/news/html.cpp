/*
 * Builds the addresses of local pages and loads those pages from the shipped archive. Load uses
 * Find for the page and for its pictures alike, so both are looked up in the player's language
 * first.
 */
#include "games/news/html.h"

#include "games/client/base/folder.h"
#include "games/client/texts.h"
#include "games/client/ts_app.h"
#include "games/news/fast_file.h"
#include "outside/languages/english/news.h"

namespace games {

namespace {
constexpr std::string_view kLocal = "file:///";
}

std::string PageAddress(std::string_view name) {
  return std::string(kLocal).append(name).append(name.find('.') == std::string_view::npos ? ".htm" : "");
}

const std::string* CHtml::Find(std::string_view address) {
  // Tried again at the next call if the archive could not be opened.
  if (!archive_) archive_ = pages::Archive::Open(ShippedFile(kPagesArchive));
  if (!archive_ || !address.starts_with(kLocal)) return nullptr;
  address.remove_prefix(kLocal.size());
  // Cuts off a query or fragment: "mail.htm?To=RED" is looked up as "mail.htm".
  const std::string name(address.substr(0, address.find_first_of("?#")));
  const auto* entry = GetTSApp() ? archive_->Find(GetTSApp()->state.language_code + "/" + name) : nullptr;
  if (!entry) entry = archive_->Find(name);
  return entry ? &entry->bytes : nullptr;
}

pages::Page CHtml::Load(const std::string& address) {
  const std::string* const html = Find(address);
  pages::Page page(address, html ? *html : ClientText(text::kPageMissing));
  // A picture that isn't found is skipped, and the page still loads.
  for (const std::string& picture : page.PictureAddresses())
    if (const std::string* bytes = Find(picture)) page.SetPicture(picture, *bytes);
  return page;
}

}  // namespace games
