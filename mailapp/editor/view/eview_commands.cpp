// The commands of the text view, and when they can be given.
#include <array>

#include "mailapp/commands.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"
#include "mailapp/editor/view/strings.h"
#include "mailapp/editor/view/text_spelling.h"
#include "mailapp/editor/view/view_document.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/settings/color_dialog.h"

namespace mailapp {

namespace {

// Both ends belong to the range. These commands aren't in kCommands; they go to the engine, which
// finds the object concerned.
bool IsObjectCommand(unsigned id) { return id >= kFirstObjectCommand && id <= kLastObjectCommand; }

// OnCmdMsg tests for an engine before it calls either function, so both may use engine() and
// GetUndoLog() without a test of their own.
struct ViewCommand {
  unsigned id;
  void (*run)(EView&);
  // An entry in the table that leaves this out is enabled whenever the view is usable.
  bool (*is_enabled)(EView&) = [](EView&) { return true; };
};

bool IsWritable(EView& view) { return view.engine().IsWritable(); }
bool CanDelete(EView& view) { return IsWritable(view) && view.HasSelection(); }

void SelectAll(EView& view) {
  // The command may be given while the header bar has the focus.
  view.TakeFocus();
  view.engine().SelectAll();
}

void InsertChosenFile(EView& view) {
  view.TakeFocus();
  // No path means that nothing was chosen, and the text stays as it is.
  if (const auto path = view.document().AskInsertFile(view.FrameTitle())) view.InsertFile(*path);
}

void ChooseViewColours(EView& view) {
  core::ProfileFile* const settings = GetEditorShell().GetSettings();
  // The dialog works on this copy, to which the entries point. The engine gets it only if the
  // dialog succeeds, so cancelling changes nothing.
  TextColours colours = view.engine().colours();
  const std::array<uikit::ColorEntry, 2> entries{
      {{text::kTextColourName, 0, &colours.text}, {text::kBackgroundColourName, 0, &colours.background}}};
  int chosen = 0;
  if (settings && uikit::ChooseColors(view, *settings, view.FrameTitle(), entries, chosen))
    view.engine().SetColours(colours);
}

const ViewCommand kCommands[] = {
    {ID_EDIT_COPY, [](EView& v) { v.engine().Copy(); }, [](EView& v) { return v.HasSelection(); }},
    {ID_EDIT_CUT, [](EView& v) { v.engine().Cut(); }, CanDelete},
    {ID_EDIT_PASTE, [](EView& v) { v.engine().Paste(); }, [](EView& v) { return v.engine().CanPaste(); }},
    {ID_EDIT_UNDO, [](EView& v) { v.engine().Undo(); }, [](EView& v) { return v.GetUndoLog()->CanUndo(); }},
    {ID_EDIT_REDO, [](EView& v) { v.engine().Redo(); }, [](EView& v) { return v.GetUndoLog()->CanRedo(); }},
    {ID_EDIT_FIND, [](EView& v) { GetEditorShell().OpenFind(v); }},
    {ID_EDIT_REPLACE, [](EView& v) { GetEditorShell().OpenReplace(v); }, IsWritable},
    {ID_EDIT_SELECT_ALL, SelectAll},
    {ID_FILE_PRINT, [](EView& v) { v.OnFilePrint(); }},
    {ID_FILE_PRINT_PREVIEW, [](EView& v) { v.OnFilePrintPreview(); }},
    {command::kInsertFile, InsertChosenFile, IsWritable},
    {command::kChooseColour, ChooseViewColours},
    {command::kChooseFont, [](EView& v) { v.ChooseViewFont(v.FrameTitle()); }},
    {command::kDeleteSelection, [](EView& v) { v.engine().ClearSelection(); }, CanDelete},
    {command::kRot13, [](EView& v) { v.engine().OnRot13(); }},
    {command::kExtractUrl, [](EView& v) { GetObjectFactory().RequestUrls(v, v.text(), v.GetSelection()); }},
};

const ViewCommand* FindCommand(unsigned id) {
  const auto found = std::ranges::find(kCommands, id, &ViewCommand::id);
  return found == std::end(kCommands) ? nullptr : found;
}

}  // namespace

std::string EView::FrameTitle() const { return ::GetWindowText(GetParent()); }

bool EView::CanEdit() const { return engine_ && engine_->IsWritable(); }

// The command of an object's button comes here. It needn't be one that the object's menu enables.
bool EView::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  // The low word of wparam is the command; the high word, a notification code, plays no part here.
  if (!engine_ || !IsObjectCommand(LOWORD(wparam))) return LScrollView::OnWmCommand(wparam, lparam);
  engine_->ObjectCommand(LOWORD(wparam));
  return true;
}

bool EView::OnCmdMsg(const Command& command) {
  if (!engine_ || command.notice || command.code) return LScrollView::OnCmdMsg(command);
  const auto* const child = dynamic_cast<const uikit::XMDIChildWnd*>(GetParentFrame());
  // While the window is minimized or a print job exists, the view's own commands, the objects' and
  // the spelling checker's are all off.
  const bool is_usable = !(child && child->IsMinimized()) && !print_job_;
  const ViewCommand* const own = FindCommand(command.id);
  // An unknown command is offered to the spelling checker first, then to the base class, which is
  // also asked when the view isn't usable.
  if (!own && !IsObjectCommand(command.id))
    return (is_usable && spelling() && spelling()->OnCmdMsg(command)) || LScrollView::OnCmdMsg(command);

  const bool is_enabled = is_usable && (own ? own->is_enabled(*this) : engine_->IsObjectCommandEnabled(command.id));
  // An update only sets the state of a menu item or button, and only_find runs nothing. The result
  // is true even for a disabled command, so it ends here: Cut in a reader finds its entry, fails
  // CanDelete, does nothing and isn't passed on to the base class.
  if (command.update)
    command.update->Enable(is_enabled);
  else if (is_enabled && !command.only_find)
    own ? own->run(*this) : engine_->ObjectCommand(command.id);
  return true;
}

}  // namespace mailapp
