// Which program this process is, and who has signed on: the record files tell their users apart by it.
#pragma once

namespace core {

enum class ProgramKind { kDuvariv = 0, kMail = 2 };

ProgramKind GetProgramKind();  // kDuvariv until it is set
void SetProgramKind(ProgramKind kind);

unsigned GetSignedOnSeat();  // 1 until it is set
void SetSignedOnSeat(unsigned seat);

}  // namespace core
