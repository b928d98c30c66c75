/*
 * Keeps a list of the living documents, entered by the constructor and left by the destructor,
 * which All() searches by class; the rest finds a document's frame, brings it forward or makes a
 * new pair.
 */
#include "duvariv/shell/documents/id_document.h"

#include "platform/frame/frame_wnd.h"

namespace duvariv {

std::vector<IdDocument*>& IdDocument::Open() {
  static std::vector<IdDocument*> documents;
  return documents;
}

IdDocument::IdDocument(std::string section) : section_(std::move(section)) { Open().push_back(this); }

IdDocument::~IdDocument() { std::erase(Open(), this); }

CFrameWnd* IdDocument::frame() const { return GetViews().empty() ? nullptr : GetViews().front()->GetParentFrame(); }

bool IdDocument::SaveModified() {
  if (!frame() || frame()->IsWindowEnabled()) return true;
  BringToFront();
  return false;
}

void IdDocument::BringToFront() const {
  frame()->ActivateFrame();
  SetForegroundWindow(GetLastActivePopup(*frame()));
}

IdDocument* CManyDocTemplate::OpenNewDocument() const {
  auto* document = static_cast<IdDocument*>(CreateNewDocument());
  // While the frame is being made, a view that fails must not take the document with it, or the
  // delete below would be a second one.
  document->m_bAutoDelete = false;
  if (!CreateNewFrame(document)) {
    delete document;
    return nullptr;
  }
  document->m_bAutoDelete = true;
  return document;
}

}  // namespace duvariv
