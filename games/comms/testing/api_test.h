// The fixture of this folder's tests: the library is started, and the protocol's pauses are short.
#pragma once

#include "games/comms/api/library.h"
#include "games/comms/testing/caller.h"

namespace games::testing_support {

class ApiTest : public ::testing::Test {
 protected:
  ~ApiTest() override { Library::Get().engine.answer_timeout = usual_timeout_; }

  static void SetAnswerTimeout(LineClock::duration timeout) { Library::Get().engine.answer_timeout = timeout; }
  static int NextError() { return Expect(mtype::kError).error; }

  // Before other threads read the environment, which a new variable moves.
  static inline const bool kHasShortPauses = setenv(kPauseDivisorVariable, "20", 0) == 0;
  const LineClock::duration usual_timeout_ = Library::Get().engine.answer_timeout;
  StartedApi api_;
};

}  // namespace games::testing_support
