/*
 * Loads the news servers and offers them in a combo box. Fill builds the row texts and entries_
 * side by side, so that GetServer can turn the selected row back into a server number.
 */
#include "mailapp/windows/news/subscriptions/server_combo.h"

#include <algorithm>

#include "core/file/profile_store.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "platform/base/resources.h"
#include "store/news/news_base.h"
#include "store/records/installation.h"

namespace mailapp {

std::vector<store::NewsServer> LoadNewsServers() {
  return GetApp().installation().news->LoadServers(core::ProfileStore()).value_or(std::vector<store::NewsServer>());
}

void ServerCombo::Fill(std::uint8_t mask, std::optional<std::uint8_t> selected) {
  std::vector<std::string> texts;
  entries_.clear();
  for (const store::NewsServer& server : LoadNewsServers()) {
    if (server.host.empty() || !(mask >> server.number & 1)) continue;
    const std::string name = store::AppendInParentheses(server.host, server.connection);
    std::string unique = name;
    // A text that is already listed gets a number: of three equal names the second ends in " #2"
    // and the third, finding that taken, in " #3".
    for (int count = 2; std::ranges::count(texts, unique); count++) unique = name + " #" + std::to_string(count);
    texts.push_back(unique);
    entries_.push_back(std::uint8_t(server.number));
  }
  // With exactly one server, a row for all of them would only repeat it.
  const bool offers_all = all_ == AllServers::kOffered && texts.size() != 1;
  if (offers_all || texts.empty()) {
    texts.insert(texts.begin(), LoadString(offers_all ? text::kAllServers : text::kNoServer));
    entries_.insert(entries_.begin(), std::nullopt);
  }
  ResetContent();
  for (const std::string& text : texts) AddString(text);
  const auto chosen = std::ranges::find(entries_, selected);
  // When no row matches, a box that offers all servers, or a request for a certain one, falls back
  // to the first row. Otherwise nothing is selected.
  const bool shows_first = all_ == AllServers::kOffered || selected;
  SetCurSel(chosen != entries_.end() ? int(chosen - entries_.begin()) : shows_first ? 0 : -1);
}

std::optional<std::uint8_t> ServerCombo::GetServer() const {
  const int index = GetCurSel();
  return index >= 0 && index < int(entries_.size()) ? entries_[index] : std::nullopt;
}

}  // namespace mailapp
