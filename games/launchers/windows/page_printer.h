// A page on paper.
#pragma once

#include "outside/pages/page.h"
#include "platform/draw/printing.h"

namespace games {

// The sheets are counted from 1.
[[nodiscard]] bool PrintPage(const pages::Page& page, const PrinterSettings& settings, int first_sheet, int last_sheet);

}  // namespace games
