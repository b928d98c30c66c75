// The guide to the online program, which every Help command and button shows.
#pragma once

namespace duvariv {

void ShowDuvarivGuide();

}  // namespace duvariv
