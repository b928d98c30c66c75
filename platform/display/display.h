// The thread that shows windows and takes input.
//
//   display thread (the process's first)          program thread
//   ------------------------------------          --------------
//   Qt's loop                         input  -->  its message queue
//   shows the surfaces                <--  "drawn", "moved", "titled"...
//
// Neither ever waits for the other, except for the system dialogs, whose callers serve their messages meanwhile.
#pragma once

#include <functional>
#include <span>
#include <string>

// Shows windows on the calling thread until `program`, on a thread of its own, has returned; returns its result.
int RunWithDisplay(int argc, char** argv, const std::function<int(std::span<const std::string>)>& program);

// Runs the task on the display thread, soon; the second waits for it. Only for code that needs Qt.
void OnDisplay(std::function<void()> task);
void OnDisplayAndWait(const std::function<void()>& task);
