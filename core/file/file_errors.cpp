/*
 * Compares error numbers by meaning and finds the text and help page for one. ErrorText sends 0
 * and numbers with the bit kOwn through one branch and the system's through the other, where the
 * bits above kNumber are dropped before the lookup.
 */
#include "core/file/file_errors.h"

#include "core/base/format.h"
#include "core/file/engine_errors.h"
#include "core/file/strings.h"
#include "platform/base/resources.h"

namespace core {
namespace {
constexpr DWORD kOwn = 0x20000000;
constexpr DWORD kNumber = 0x0FFFFFFF;
constexpr unsigned kFirstText = 256;  // of the system's errors, which follow by their numbers
}  // namespace

bool IsErrorCode(DWORD a, DWORD b) {
  DWORD difference = a ^ b;
  // The highest bits don't count, so 0xC0000070 equals 0x70. With kOwn set in both, the lowest 12
  // bits decide: 0xE0008103 equals 0x20000103.
  return !(difference & (kOwn | kNumber)) || (a & kOwn && !(difference & (kOwn | 0xFFF)));
}

bool IsNotFoundError(DWORD error) { return error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND; }

ErrorDescription ErrorText(DWORD error) {
  if (error == 0 || error & kOwn) {
    unsigned number = error & 0xFFF;
    unsigned help = number >= 256 && number < 512 ? kFirstText + number : text::kOtherSystemError;
    if (IsErrorCode(error, kUnexpectedEndOfFile)) return {LoadString(text::kUnexpectedEndOfFile), help};
    if (IsErrorCode(error, kDiskIsFull)) return {LoadString(text::kDiskIsFull), help};
    if (error == kFileTooLong) return {LoadString(text::kFileAtLimit), help};
    if (error == kPartnerMissing) return {LoadString(text::kPartnerFileMissing), help};
    return {FormatRes(text::kSoftwareError, number), help};
  }
  error &= kNumber;
  unsigned help = error < 256 ? kFirstText + error : text::kOtherSystemError;
  // The help number also serves as the string's number; without such a string the general text is
  // used, but the help page stays.
  return {FormatRes(HasString(help) ? help : text::kOtherSystemError, error), help};
}

}  // namespace core
