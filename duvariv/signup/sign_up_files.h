// The provider's files for the sign-up, which its server keeps up to date. They lie beside the settings.
//
//   <!--version-->
//   content
#pragma once

#include <string>
#include <string_view>

#include "duvariv/namespace.h"

namespace duvariv {

struct SignUpFile {
  std::string_view name, update_code;
};
inline constexpr SignUpFile kTermsFile{"TERMS&C.HTM", "TNCS"}, kPublicKeyFile{"PUBKEY.TXT", "PKEY"},
    kWelcomeFile{"WELCOME.HTM", "WLCM"}, kPriceListFile{"INIFILE.TXT", "INIF"};

struct VersionedText {
  std::string version = "0", content;
};

// A file that can't be read counts as empty, of version 0. The folder ends with "/".
VersionedText ReadSignUpFile(const std::string& folder, const SignUpFile& file);
// After a failure the file is as it was.
bool WriteSignUpFile(const std::string& folder, const SignUpFile& file, const VersionedText& text);

// The terms or the welcome without their markup, for a text box. Lines end with CR LF.
std::string ReadableText(std::string_view html);

}  // namespace duvariv
