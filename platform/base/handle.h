// What stands behind a HANDLE. Internal to platform/base.
#pragma once

#include <memory>

#include "platform/base/types.h"

class SystemObject {
 public:
  SystemObject() = default;
  SystemObject(const SystemObject&) = delete;
  SystemObject& operator=(const SystemObject&) = delete;
  virtual ~SystemObject() = default;
  // Called by CloseHandle when no other thread is in a call on the object; else the destructor has to do it. False
  // when the end failed, with the last error set.
  virtual bool Close() { return true; }
};

HANDLE AddHandle(std::shared_ptr<SystemObject> object);
std::shared_ptr<SystemObject> FindHandle(HANDLE handle);  // null for a stale one

// The object if it is of that kind, else null and ERROR_INVALID_HANDLE.
template <class Kind>
std::shared_ptr<Kind> HandleTo(HANDLE handle) {
  auto object = std::dynamic_pointer_cast<Kind>(FindHandle(handle));
  if (!object) SetLastError(ERROR_INVALID_HANDLE);
  return object;
}

// Returns the ERROR_ number for an errno value.
DWORD ErrorOfErrno(int host_error);
// Sets the last error from errno. Returns false, so that a call can end with it.
bool FailWithErrno();
bool Fail(DWORD error);
