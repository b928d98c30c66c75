// For tests that change a stored header on purpose.
#pragma once

#include <string>

#include "core/records/header_page.h"

namespace core {

inline std::string WithSoundHeaderSum(std::string file) {
  EngineFileBlock none;
  char* const start = file.data() + HeaderPage::kPosition;
  const std::uint32_t end = HeaderPage(start, HeaderPage::kFixedLength, none).header_end();
  if (end <= file.size()) HeaderPage(start, end - HeaderPage::kPosition, none).SetCheckByte();
  return file;
}

}  // namespace core
