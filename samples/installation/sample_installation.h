// A ready installation for trying the programs, made by their own calls. It lies where the programs look for it, so the
// caller chooses the place with XDG_CONFIG_HOME and XDG_DATA_HOME.
//
// Its user, Ann Example, has a second mail box that takes invoices, a few addresses, and a newsstand with two groups.
// The online program connects directly to the sample provider when it starts, and collects every 10 seconds.
#pragma once

#include "samples/provider/provider.h"

namespace samples {

// Makes the installation. If it exists already, only the provider's ports are brought up to date.
[[nodiscard]] bool MakeSampleInstallation(const ProviderPorts& ports);

// These write the provider's mail and articles as files that can be imported.
[[nodiscard]] bool WriteSampleMailbox(const std::filesystem::path& path);
[[nodiscard]] bool WriteSampleNewsBatch(const std::filesystem::path& path);

}  // namespace samples
