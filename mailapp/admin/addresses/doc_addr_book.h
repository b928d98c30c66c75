// The address book's window on the desk. There is one; its view has the commands on entries.
#pragma once

#include "mailapp/shell/frame/doc_off.h"

namespace mailapp {

class DocAddrBook : public DocOff {
 public:
  DocAddrBook();
  const MessageMap& Messages() override;

 private:
  void OnImport();
  void OnExport();
};

}  // namespace mailapp
