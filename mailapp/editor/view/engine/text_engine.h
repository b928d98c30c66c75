// Shows one text in one view and lets the user work on it: the caret, the selection, keys, edits, the mouse, finding.
//
// Every action changes the text or the caret and then calls Refresh, which lays out what has changed, scrolls, and
// invalidates only the lines that look different. For changes that others make, a Refresh is posted to the view.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "mailapp/editor/layout/text_colours.h"
#include "mailapp/editor/layout/text_layout.h"
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/text_search.h"
#include "mailapp/editor/model/undo_log.h"
#include "uikit/draw/mouse_capture.h"
#include "uikit/views/caret.h"
#include "uikit/views/scroll_layout.h"

namespace mailapp {

struct CopiedItems;
class TextSpelling;

class TextEngine : private TextObserver, private TextPresenter {
 public:
  TextEngine(EView& view, DocumentText& text, const TextColours& colours);
  ~TextEngine() override;
  TextEngine(const TextEngine&) = delete;
  TextEngine& operator=(const TextEngine&) = delete;

  // Once the view refers to the engine, since the inline objects and the spelling check call the view.
  void Start(TextOffset caret);

  DocumentText& text() const { return text_; }
  UndoLog& undo_log() { return *undo_log_; }
  TextSpelling* spelling() const { return spelling_.get(); }
  bool IsWritable() const { return !text_.settings().read_only; }

  // ---- Showing: text_engine.cpp

  const TextLayout& layout();  // Up to date.
  const TextColours& colours() const { return colours_; }
  void SetColours(const TextColours& colours);
  void Reconfigure();                            // After a change of the fonts, or of the text's ruler or options.
  void SuspendPainting() { painting_ = false; }  // Until Reconfigure, while the objects are measured for a printer.

  // Whether and how the view scrolls to the caret. A margin keeps up to two lines around it in sight.
  enum class Reveal { kNo, kNearest, kWithMargin, kCentred, kAtTop };
  void Refresh(Reveal reveal = Reveal::kNo);
  void OnPostedRefresh();
  void Paint(uikit::DrawContext& context, const RECT& clip);
  void OnScrolled();
  void ViewResized(SIZE size);
  void OnSetFocus();
  void OnKillFocus(bool cancel_selection);
  void OnTimer(unsigned id);

  // ---- The caret and the selection: text_engine_keys.cpp

  LayoutPoint caret() const { return caret_; }
  TextRange selection() const { return {std::min(anchor_, caret_.offset), std::max(anchor_, caret_.offset)}; }
  bool HasSelection() const { return anchor_ != caret_.offset; }
  // The caret goes to the range's end.
  void SelectRange(TextRange range, Reveal reveal = Reveal::kCentred);
  void SelectAll() { SelectRange(kWholeText); }
  void CancelSelection() { MoveCaret(caret_); }
  RECT FoundRect();  // Around the selection, on the screen.

  void OnKeyDown(unsigned key);
  // Shows the next page of a text that is being read. Returns false at its end.
  bool PageThrough();

  // ---- Editing: text_engine_editing.cpp. Each is one undo step, and beeps in a read-only text.

  void OnChar(unsigned character, unsigned repeat);
  void ClearSelection();
  void Cut();
  bool Copy();
  bool CanPaste() const;
  void Paste();
  void Undo();
  void Redo();
  void OnRot13();
  void RulerChanged(const RulerFormat& format);
  // These insert at the point, or without one at the caret.
  void InsertFile(const std::string& path, std::optional<POINT> at = {});
  void InsertItems(const CopiedItems& items, std::optional<POINT> at = {});
  void ShowMimeNotice();

  // ---- The mouse and the inline objects: text_engine_mouse.cpp

  void OnLButtonDown(UINT keys, POINT at);
  void OnLButtonUp(POINT at);
  void OnLButtonDblClk(UINT keys, POINT at);
  void OnMouseMove(UINT keys, POINT at);
  void OnRButtonDown(POINT at);
  void OnSetCursor(POINT at);
  void ReleaseCapture();
  // Adds the entries of the object under the point, or else the spelling check's. Without a point the menu key asks.
  void AppendContextMenu(HMENU menu, std::optional<POINT> at);
  bool IsObjectCommandEnabled(unsigned command) const;
  void ObjectCommand(unsigned command);
  void GoToObject(const InlineObject& object, bool scroll_to_top);

  // ---- Finding: text_engine_find.cpp

  void OnFindReplace(DWORD flags, const SearchOptions& options);
  void ClearFindState();

 private:
  enum Timer : unsigned { kAutoScrollTimer = 1, kDelayedCaretTimer, kSpellingPauseTimer };
  enum class Direction { kBackward, kForward };

  void OnTextChanged(const TextChange& change) override;
  std::vector<TextOffset> SoftBreaks(TextRange range) override;
  void OnRulerChanged() override;

  void Invalidate(TextLayout::Band band);
  void InvalidateChanges();
  void UpdateExtent();
  int ScrollMargin() const;
  int PageStep() const;
  POINT ScrollToShow(Reveal reveal);
  void PlaceCaret();

  void MoveCaret(LayoutPoint to, bool extend = false);
  void MoveCaretByUser(LayoutPoint to, bool extend);
  LayoutPoint CaretPoint(LayoutPoint point, Direction direction);
  std::optional<LayoutPoint> SidewaysTarget(unsigned key, bool control);
  void Navigate(unsigned key, bool control, bool extend);
  void GoToLine(std::size_t line, Direction direction, bool extend);
  void TurnPage(Direction direction, bool extend);
  void TurnReadPage(Direction direction, bool extend);

  bool CheckWritable() const;
  bool CheckSelectionEditable() const;
  enum class Quoted { kAsk, kAllow };
  std::optional<EditContext> CheckEdit(EditMode mode, Quoted quoted = Quoted::kAsk);
  void FinishEdit();
  void DeleteRange(TextRange range, Direction direction);
  bool DeleteSelection();
  void DeleteCharAt(Direction direction);
  void DeleteBackward();
  void DeleteForward();
  bool MakeWayForTyping();
  bool InsertChar(char character);
  bool InsertCodeRecord(RecordType type);
  bool SplitQuotedText();
  void InsertAtCaret(RecordType type, char character, bool needs_own_line);
  void MendQuotedText(TextRange range);
  void InsertOnOwnLine(std::optional<POINT> at, const std::function<bool()>& insert);
  void UndoStep(std::optional<TextOffset> (UndoLog::*step)());

  void ClickAt(POINT at, const InlineObject* object, bool extend = false);
  void RunObjectAction(const std::function<void()>& action);
  void AutoScrollTick();

  std::optional<TextMatch> FindNext();
  void SelectFound(const TextMatch& match);
  void NotFound();
  void EndFindSession(bool close);

  EView& view_;
  DocumentText& text_;
  TextColours colours_;
  TextLayout layout_;
  uikit::ScrollLayout scroll_;
  std::optional<UndoLog> undo_log_;
  std::unique_ptr<TextSpelling> spelling_;
  // An inline object may close the window or have its text replaced. Whoever calls one watches this.
  const std::shared_ptr<bool> life_ = std::make_shared<bool>();

  bool painting_ = true, refresh_posted_ = false, has_focus_ = false, notice_shown_ = false;
  TextRange painted_selection_;
  std::optional<TextRange> changed_marks_;

  LayoutPoint caret_;
  TextOffset anchor_ = 0;             // The fixed end of the selection.
  std::optional<int> goal_x_;         // Where the caret wants to be while it moves up or down.
  bool caret_at_goal_ = false;        // It is drawn there for a moment.
  std::optional<TextRange> rotated_;  // The selection of a read-only text, while it is shown in ROT-13.
  uikit::Caret caret_sign_;
  int caret_height_ = 0;

  uikit::MouseCapture capture_;
  PartButton* pressed_button_ = nullptr;
  InlineObject* command_object_ = nullptr;  // Whose button was pressed, or whose menu is open.
  POINT drag_point_;                        // In the window.
  int drag_edges_ = 0;

  std::optional<TextSearch> search_;
  std::optional<TextMatch> found_;  // While it is selected.
  bool found_something_ = false, closing_find_ = false;
};

}  // namespace mailapp
