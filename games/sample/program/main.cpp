// The game "SAMPLE": stone, paper, scissors for two. The games client starts it with the parameter "Rounds":
//
//   sample_game [3 | 5]
#include <thread>

#include "games/protocol/line_clock.h"
#include "games/sample/game_window.h"
#include "games/sample/strings.h"
#include "platform/base/module.h"
#include "platform/display/app_main.h"
#include "platform/display/session_end.h"
#include "platform/frame/win_app.h"

FILE_VERSION("1.0.0.0");

namespace games::sample {
namespace {

constexpr int kShortGame = 3, kLongGame = 5;
// The client only looks for the line's owner now and then. If it never saw one, it would wait for minutes.
constexpr std::chrono::seconds kLeastStay{1};

class SampleApp : public CWinApp {
 public:
  bool played() const { return played_; }

 private:
  bool InitInstance() override {
    m_pszAppName = LoadString(text::kSampleTitle);
    const std::unique_ptr<outside::GameLine> line = outside::GameLine::Take();
    if (!line) {
      AfxMessageBox(LoadString(text::kSampleNoLine));
      return false;
    }
    const auto earliest_end = LineClock::now() + kLeastStay;
    const bool is_long = !m_arguments.empty() && m_arguments.back() == std::to_string(kLongGame);
    GameWindow(*line, is_long ? kLongGame : kShortGame).DoModal();
    // The opponent is told at once.
    (void)line->Send("");
    std::this_thread::sleep_until(earliest_end);
    played_ = true;
    return false;
  }

  bool played_ = false;
};

}  // namespace
}  // namespace games::sample

int AppMain(std::span<const std::string> arguments) {
  StayOutOfNextSession();
  games::sample::SampleApp app;
  app.Main(arguments);
  return app.played() ? 0 : 1;
}
