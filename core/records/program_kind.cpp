/*
 * Keeps the program kind and the signed-on seat for the whole process, each in an atomic that
 * needs no lock.
 */
#include "core/records/program_kind.h"

#include <atomic>

namespace core {
namespace {

std::atomic<ProgramKind> g_kind = ProgramKind::kDuvariv;
std::atomic<unsigned> g_seat = 1;

}  // namespace

ProgramKind GetProgramKind() { return g_kind; }
void SetProgramKind(ProgramKind kind) { g_kind = kind; }

unsigned GetSignedOnSeat() { return g_seat; }
void SetSignedOnSeat(unsigned seat) { g_seat = seat; }

}  // namespace core
