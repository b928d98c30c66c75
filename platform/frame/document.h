// What views show and change. It lives until its last view goes, or for as long as its owner wants.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/frame/cmd_target.h"

class CDocument;
class CFrameWnd;
class CView;

// What a frame and its views are made for; it comes as the parameter of their CREATESTRUCT.
struct CCreateContext {
  CDocument* m_pCurrentDoc = nullptr;
  std::function<CView*()> m_NewView;
  CFrameWnd* m_pCurrentFrame = nullptr;  // whose view the new one follows
};

class CDocument : public CCmdTarget {
 public:
  ~CDocument() override;

  const std::string& GetTitle() const { return title_; }
  virtual void SetTitle(std::string_view title);

  void AddView(CView* view);
  void RemoveView(CView* view);
  const std::vector<CView*>& GetViews() const { return views_; }
  // Tells all views but the sender.
  void UpdateAllViews(CView* sender, LPARAM hint = 0, void* object = nullptr);

  virtual void OnChangedViewList();              // a view has come or gone; without views the document closes
  virtual void UpdateFrameCounts();              // numbers the frames that show the document and titles them again
  virtual void OnCloseDocument();                // closes its frames, and deletes it if m_bAutoDelete
  virtual bool CanCloseFrame(CFrameWnd* frame);  // may still ask the user; asked for the last frame only
  virtual bool SaveModified() { return true; }   // Returns false to keep the document open.

  bool m_bAutoDelete = true;

 protected:
  virtual bool IsShown(const CView& view) const;  // Returns whether the view's frame counts as open.

 private:
  std::string title_;
  std::vector<CView*> views_;
};

// Which frame and view belong to a kind of document.
class CMultiDocTemplate {
 public:
  struct Parts {
    std::function<CDocument*()> document;
    std::function<CFrameWnd*()> frame;
    std::function<CView*()> view;
  };
  CMultiDocTemplate(unsigned id, Parts parts) : m_nIDResource(id), parts_(std::move(parts)) {}

  CDocument* CreateNewDocument() const { return parts_.document(); }
  // A frame with a view of the document, not yet shown; null when it couldn't be made.
  CFrameWnd* CreateNewFrame(CDocument* document, CFrameWnd* other = nullptr) const;
  void InitialUpdateFrame(CFrameWnd* frame, CDocument* document, bool visible = true) const;

  const unsigned m_nIDResource;

 private:
  Parts parts_;
};

// The parts that are simply made with new: NewParts<DocMailBox, FrameMailBox, MailTrayView>().
template <class Document, class Frame, class View>
CMultiDocTemplate::Parts NewParts() {
  return {[] { return new Document; }, [] { return new Frame; }, [] { return new View; }};
}
