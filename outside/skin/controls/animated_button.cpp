#include "outside/skin/controls/animated_button.h"

#include "outside/languages/english/skin.h"

std::string CTSAnimatedButton::ShownCaption() const {
  for (const auto& [name, caption] : {std::pair{"News", text::kButtonNews},
                                      {"Offers", text::kButtonOffers},
                                      {"Competitions", text::kButtonCompetitions},
                                      {"Help", text::kButtonHelp},
                                      {"Quit", text::kButtonQuit},
                                      {"Channels", text::kButtonChannels},
                                      {"Disconnect", text::kButtonDisconnect}})
    if (GetName() == name) return LoadText(caption);
  return GetName();
}

// These buttons stand edge to edge, so each leaves half a gap free.
RECT CTSAnimatedButton::FaceArea() const { return InflateRect(GetClientRect(), -skin::kGrid / 2, -skin::kGrid / 2); }
