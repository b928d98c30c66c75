/*
 * Keeps a document, its views and their frames in step. Adding or removing a view renumbers the
 * frames, or closes the document when the last view has gone and m_bAutoDelete is set. The
 * template makes a frame whose creation context carries the document to the new view.
 */
#include "platform/frame/document.h"

#include <algorithm>
#include <utility>

#include "platform/frame/frame_wnd.h"

CDocument::~CDocument() {
  // The views may outlive the document and must not keep a pointer to it.
  for (CView* view : views_) view->m_pDocument = nullptr;
}

void CDocument::SetTitle(std::string_view title) {
  title_ = title;
  UpdateFrameCounts();
}

void CDocument::AddView(CView* view) {
  views_.push_back(view);
  view->m_pDocument = this;
  OnChangedViewList();
}

void CDocument::RemoveView(CView* view) {
  std::erase(views_, view);
  view->m_pDocument = nullptr;
  OnChangedViewList();  // may delete this
}

void CDocument::UpdateAllViews(CView* sender, LPARAM hint, void* object) {
  // Goes through a copy, since a view may add or remove views while it is being told.
  for (CView* view : std::vector(views_))
    if (view != sender) view->OnDocumentChanged(sender, hint, object);
}

void CDocument::OnChangedViewList() {
  if (views_.empty() && m_bAutoDelete)
    OnCloseDocument();
  else
    UpdateFrameCounts();
}

bool CDocument::IsShown(const CView& view) const { return view.IsWindowVisible(); }

void CDocument::UpdateFrameCounts() {
  std::vector<CFrameWnd*> frames;
  for (CView* view : views_) {
    CFrameWnd* frame = view->m_hWnd && IsShown(*view) ? view->GetParentFrame() : nullptr;
    // Several views in one frame count once.
    if (frame && std::ranges::find(frames, frame) == frames.end()) frames.push_back(frame);
  }
  // A single frame gets 0, which leaves the number out of its title; two frames get 1 and 2.
  int number = frames.size() > 1;
  for (CFrameWnd* frame : frames) {
    frame->m_nWindow = number++;
    frame->OnUpdateFrameTitle(true);
  }
}

void CDocument::OnCloseDocument() {
  // Otherwise removing the last view would enter this function again through OnChangedViewList and
  // delete the document twice.
  const bool own = std::exchange(m_bAutoDelete, false);  // while its views go
  while (!views_.empty()) {
    CView* view = views_.back();
    CFrameWnd* frame = view->GetParentFrame();
    // Destroying a frame may remove several views at once. If none went, the view is taken out by
    // hand, so the loop always ends.
    const size_t before = views_.size();
    if (frame)
      frame->DestroyWindow();
    else
      view->DestroyWindow();
    if (views_.size() == before) RemoveView(view);  // its window was not there
  }
  m_bAutoDelete = own;
  if (own) delete this;
}

bool CDocument::CanCloseFrame(CFrameWnd* frame) {
  // While another frame shows the document, this one can close without a question.
  for (CView* view : views_)
    if (CFrameWnd* other = view->GetParentFrame(); other && other != frame) return true;
  return SaveModified();
}

CFrameWnd* CMultiDocTemplate::CreateNewFrame(CDocument* document, CFrameWnd* other) const {
  CCreateContext context{document, parts_.view, other};
  CFrameWnd* frame = parts_.frame();
  return frame->LoadFrame(m_nIDResource, 0, &context) ? frame : nullptr;
}

void CMultiDocTemplate::InitialUpdateFrame(CFrameWnd* frame, CDocument* document, bool visible) const {
  frame->InitialUpdateFrame(document, visible);
}
