/*
 * Holds the shell that the text views call, with a do-nothing one standing in while none is set.
 */
#include "mailapp/editor/view/editor_shell.h"

#include <utility>

namespace mailapp {

namespace {
EditorShell* program_shell = nullptr;
}

EditorShell& GetEditorShell() {
  static EditorShell none;
  return program_shell ? *program_shell : none;
}

EditorShell* SetEditorShell(EditorShell* shell) { return std::exchange(program_shell, shell); }

}  // namespace mailapp
