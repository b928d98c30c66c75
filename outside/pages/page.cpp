#include "outside/pages/page.h"

#include <set>

#include "message/html/url.h"
#include "platform/base/letters.h"

namespace pages {

namespace {

bool IsPicture(const message::HtmlRun& run) {
  return run.format.kind() == message::TextFormat::kImageLink && !run.link.empty();
}

// The reader skips a page's head, so the title is read by itself.
std::string TitleOf(std::string_view html) {
  constexpr std::string_view kTag = "<title>";
  const auto found = std::ranges::search(html, kTag, {}, ToLower);
  if (found.empty()) return {};
  html.remove_prefix(size_t(found.end() - html.begin()));
  message::HtmlReader reader;
  reader.ReadText(html.substr(0, html.find('<')));
  std::string title;
  for (const message::HtmlRun& run : reader.runs()) title += run.text;
  return title;
}

}  // namespace

Page::Page(std::string address, std::string_view html) : address_(std::move(address)), title_(TitleOf(html)) {
  message::HtmlReader reader;
  reader.ReadText(html);
  runs_ = reader.runs();
}

std::string Page::Resolve(std::string_view link) const {
  constexpr std::string_view kShort = "file:/", kLocal = "file:///";
  std::string address = message::ResolveUrl(link, address_);
  if (address.starts_with(kShort) && !address.starts_with("file://")) address.replace(0, kShort.size(), kLocal);
  return address;
}

std::vector<std::string> Page::PictureAddresses() const {
  std::set<std::string> addresses;
  for (const message::HtmlRun& run : runs_)
    if (IsPicture(run)) addresses.insert(Resolve(run.link));
  return {addresses.begin(), addresses.end()};
}

void Page::SetPicture(const std::string& address, std::string bytes) {
  pictures_[address] = PagePicture::Read(address, std::move(bytes));
}

const PagePicture* Page::PictureOf(const message::HtmlRun& run) const {
  const auto found = IsPicture(run) ? pictures_.find(Resolve(run.link)) : pictures_.end();
  return found == pictures_.end() ? nullptr : found->second.get();
}

}  // namespace pages
