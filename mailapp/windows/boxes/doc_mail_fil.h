// The lists of mail wherever it lies, filed or not: the mailroom view, and those by tags or by an entry of the address
// book. The user can have any number of them, and shut them again.
#pragma once

#include "mailapp/windows/boxes/doc_tray.h"

namespace mailapp {

class DocMailFil : public DocTray {
 public:
  bool CanShut() const override { return true; }
  const MessageMap& Messages() override;

 protected:
  DocMailFil(const char* section, const std::string& name, TrayKind kind) : DocTray(section, name, kind) {}

  // The list's section has a line "Value" for each tag or entry, and its "Title".
  std::vector<std::uint32_t> ReadValues() const;
  void WriteValues(const std::vector<std::uint32_t>& values) const;
  std::string ReadTitle() const;
  void WriteTitle(const std::string& title);

 private:
  void OnShut();
  void OnUpdateShut(CCmdUI& ui) { ui.Enable(CanShut()); }
};

// The mailroom view: all mail outside the waste baskets. The last one can't be shut.
class DocMailLst : public DocMailFil {
 public:
  explicit DocMailLst(const std::string& name);
  bool CanShut() const override;

 private:
  unsigned OwnEmptyTextId(const CView& view) const override;
};

}  // namespace mailapp
