#include "outside/pages/page.h"

#include <set>

#include "message/body/charset_converter.h"
#include "outside/pages/links.h"
#include "platform/base/host_text.h"
#include "platform/base/letters.h"

namespace pages {

namespace {

bool IsPicture(const message::HtmlRun& run) {
  return run.format.kind() == message::TextFormat::kImageLink && !run.link.empty();
}

// Few servers and pages name their character set, but text in another one is hardly ever valid UTF-8.
std::string ScreenText(std::string_view html) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (!IsUtf8(html)) return std::string(html);
  if (html.starts_with(kByteOrderMark)) html.remove_prefix(kByteOrderMark.size());
  return message::CharsetConverter().Convert(html, "utf-8").text;
}

// The reader skips a page's head, and would show a title that stands outside one. So the title is read by itself.
std::string TakeTitle(std::string& html) {
  constexpr std::string_view kTag = "<title>";
  const auto found = std::ranges::search(html, kTag, {}, ToLower);
  if (found.empty()) return {};
  const auto end = std::find(found.end(), html.end(), '<');
  message::HtmlReader reader;
  reader.ReadText(std::string(found.end(), end));
  html.erase(found.end(), end);
  std::string title;
  for (const message::HtmlRun& run : reader.runs()) title += run.text;
  return title;
}

}  // namespace

Page::Page(std::string address, std::string_view html) : address_(std::move(address)) {
  std::string text = ScreenText(html);
  title_ = TakeTitle(text);
  message::HtmlReader reader;
  reader.ReadText(text);
  runs_ = reader.runs();
}

std::string Page::Resolve(std::string_view link) const { return ResolveLink(link, address_); }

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
