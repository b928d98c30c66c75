// Shows a LineStore: the log, a conversation, or a tool's output. The user can select, copy, save and print.
//
// The view follows the end of the text for as long as it is scrolled to there. It repaints at most every 50 ms.
#pragma once

#include <string>

#include "duvariv/shell/text/line_store.h"
#include "uikit/views/lscroll_view.h"

namespace duvariv {

class IdView : public LScrollView {
 public:
  // The section of the settings that has its font and the folder of saved texts.
  explicit IdView(std::string section = "MAIN") : section_(std::move(section)) {}

  // Shows these lines instead of its document's text. The store outlives the window.
  void SetLines(LineStore& lines, std::string title);
  void SetTitle(std::string title) { title_ = std::move(title); }  // of printed pages
  void Refresh();                                                  // at once
  // Sizes the frame for so many characters.
  void SetTerminalSize(int columns, int rows);
  void SaveAsText();
  std::string SelectedText() const;

  const MessageMap& Messages() override;
  void OnInitialUpdate() override;
  LRESULT DoContextMenu(HWND window, POINT screen) override;

 protected:
  static constexpr int kMargin = 4;  // at the left and right of the text
  static constexpr unsigned kRefreshDelay = 50;

  virtual SIZE ContentSize() const;
  virtual std::string TextToCopy() const { return SelectedText(); }
  virtual HMENU MakeContextMenu() const;
  virtual std::string TextToSave() const { return lines_->GetText(); }
  SIZE cell() const { return cell_; }
  const LineStore::Extent& shown() const { return shown_; }
  void FollowEnd() { follows_end_ = true; }
  void OnTimer(UINT timer);

  void DrawContent(PaintContext& context) override;
  void OnViewFontChanged() override;
  void OnScrolled() override;
  void OnViewSized(UINT kind, SIZE size) override;
  void OnDocLButtonDown(UINT flags, POINT point) override;
  void OnDocMouseMove(UINT flags, POINT point) override;
  void OnDocLButtonUp(UINT flags, POINT point) override;

  bool OnPreparePrinting(CPrintInfo* info) override;
  void OnPrintFontsReady(PaintContext& context) override;
  bool PreparePage(HDC dc, CPrintInfo* info) override;
  int GetPageCount() override;

 private:
  void OnTextChanged();
  void OnKeyDown(UINT key, UINT repeat, UINT flags);
  void OnDestroy();
  void OnCopy();
  void OnUpdateCopy(CCmdUI& ui) { ui.Enable(!TextToCopy().empty()); }
  void OnSelectAll();
  void OnFont();

  void DrawLine(PaintContext& context, std::int64_t number, int y);
  void DrawPage(PaintContext& context);
  TextPlace PlaceAt(POINT point);
  void Select(TextPlace anchor, TextPlace caret);
  int TextHeight() const;

  const std::string section_;
  LineStore* lines_ = nullptr;
  std::string title_;
  LineStore::Extent shown_;
  SIZE cell_{1, 1};  // of a character
  bool follows_end_ = true, is_placing_ = false;
  TextPlace anchor_, caret_;

  // The text as it was when the printing began, broken to the paper's width.
  std::vector<std::string> printed_;
  std::size_t first_printed_ = 0;
};

}  // namespace duvariv
