// A combo box that offers what was typed into it before, also in the next session. The settings keep the texts, the
// newest first, under numbered keys: Server1, Server2...
#pragma once

#include <string>

#include "core/file/profile_store.h"
#include "uikit/dialogs/xcombo_box.h"

namespace uikit {

class HistoryCombo : public XComboBox {
 public:
  struct Place {
    std::string section, sub_key, key_prefix;
  };
  HistoryCombo(FieldOwner& owner, unsigned id, Place place, const ComboOptions& options)
      : XComboBox(owner, id, options), place_(std::move(place)), limit_(options.list_limit) {}

  void Load(const core::ProfileStore& settings);
  // `purge`: former texts that are no longer in the list go, too.
  void Save(core::ProfileStore& settings, bool purge = false) const;

 private:
  std::string Key(int number) const { return place_.key_prefix + std::to_string(number); }

  const Place place_;
  const int limit_;
};

}  // namespace uikit
