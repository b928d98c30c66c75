// The base of every document that has a top-level window beside the main one.
#pragma once

#include <string>
#include <vector>

#include "duvariv/namespace.h"
#include "platform/frame/document.h"

namespace duvariv {

class IdDocument : public CDocument {
 public:
  explicit IdDocument(std::string section = "MAIN");
  ~IdDocument() override;

  const std::string& section() const { return section_; }  // of the settings
  CFrameWnd* frame() const;                                // null while it has no window
  // Keeps it open while one of its dialogs or message boxes is up, since a command of it is still under way.
  bool SaveModified() override;
  void BringToFront() const;

  // The open ones of a class, oldest first.
  template <class Document = IdDocument>
  static std::vector<Document*> All() {
    std::vector<Document*> found;
    for (IdDocument* document : Open())
      if (auto* one = dynamic_cast<Document*>(document)) found.push_back(one);
    return found;
  }

 private:
  static std::vector<IdDocument*>& Open();

  const std::string section_;
};

// Which frame and view belong to a kind of document.
class CManyDocTemplate : public CMultiDocTemplate {
 public:
  using CMultiDocTemplate::CMultiDocTemplate;

  // Its frame isn't shown yet: InitialUpdateFrame does that. Null when the window can't be made.
  IdDocument* OpenNewDocument() const;
};

}  // namespace duvariv
