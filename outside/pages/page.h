// A page of HTML with its pictures. It knows nothing of where they come from.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "message/html/html_reader.h"
#include "outside/pages/page_picture.h"

namespace pages {

class Page {
 public:
  Page() = default;
  Page(std::string address, std::string_view html);

  const std::string& address() const { return address_; }
  const std::string& title() const { return title_; }
  const std::vector<message::HtmlRun>& runs() const { return runs_; }
  std::string Resolve(std::string_view link) const;  // the whole address

  // Until a picture is given, its description stands in its place.
  std::vector<std::string> PictureAddresses() const;
  void SetPicture(const std::string& address, std::string bytes);
  const PagePicture* PictureOf(const message::HtmlRun& run) const;

 private:
  std::string address_, title_;
  std::vector<message::HtmlRun> runs_;
  std::map<std::string, std::unique_ptr<PagePicture>> pictures_;
};

}  // namespace pages
