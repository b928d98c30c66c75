// An access script: how to reach one provider, and what to ask the user about it.
//
//   IDENT "title"                    header
//   TAG "PROVIDER"
//   COUNTRY 44
//   POP "London\"020 7946 0000"
//   DIAL ... PROTOCOL PPP            dial section
//   ABANDON ...                      compiled, and never run
//   CONFIGURE "title" ...            ASK and INI
//
// SET, IF, GOTO and LABEL act while the script is compiled; all else becomes statements for a ScriptRuntime.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/file/profile_store.h"
#include "duvariv/script/script_runtime.h"
#include "duvariv/script/script_user.h"

namespace duvariv {

class Configuration;

enum class RunMode { kHeader = 0, kCheck = 1, kDial = 2, kAbandon = 3, kConfigure = 8 };

struct PointOfPresence {
  std::string name, number;
};

// What PROTOCOL says about the link.
struct LinkOptions {
  enum class Protocol { kSlip, kCslip, kPpp };
  enum class Authentication { kNone, kChap, kPap };

  Protocol protocol = Protocol::kSlip;
  Authentication authentication = Authentication::kNone;
  std::string user, password;  // of PAP or CHAP
  bool gets_address = false;   // GETIP
};

// One change of the settings that the configuration section asks for.
struct SettingChange {
  enum class Kind { kClear, kSet, kAdd };

  Kind kind = Kind::kSet;
  std::string section, sub, key;
  ScriptText value;  // a secret goes into the site text
};

// What a compile yields. The header is there in every mode.
struct CompiledScript {
  static constexpr unsigned kUsualCountry = 44;

  std::string title, provider;
  unsigned country = kUsualCountry;
  std::vector<PointOfPresence> points_of_presence;
  ScriptVariables variables;
  StatementList statements;
  LinkOptions link;
  std::vector<SettingChange> changes;
  std::map<std::string, std::string, LessNoCase> answers;  // the user's, by the variables that he was asked for
  std::set<std::string, LessNoCase> kept;                  // logins and passwords that he left as they are set now
  std::vector<std::string> entered_passwords;              // in reply to questions that didn't offer them
  bool can_dial = false;                                   // known once the whole file was checked

  // Whether the variable holds what the user has answered, and not what the script has put into its place.
  bool HoldsAnswer(std::string_view variable) const;
};

// What is set now, by the names of the variables. Their questions begin with it. But a login or password that the user
// leaves as it is isn't told to the script, which gets its own last answer again: the account may have been given to
// another provider since.
using StartValues = std::map<std::string, std::string, LessNoCase>;

// The variable that names the server of a login or password. Empty for all other variables.
std::string_view ServerOf(std::string_view variable);

class ScriptFile {
 public:
  // The connection that is being dialled.
  struct Call {
    std::string connection;
    bool is_isdn = false;
    unsigned repeat = 5, timeout = 0;
    std::optional<std::string> modem_file;  // the text of UMODEM.MDM, which is compiled in front of each DIAL
  };

  // The name is that of a file in the configuration's folder.
  ScriptFile(Configuration& configuration, std::string name, ScriptUser& user)
      : configuration_(configuration), name_(std::move(name)), user_(user) {}

  // None after an error, which the user has been told of; without a word when the file can't be read or a question
  // was cancelled.
  std::optional<CompiledScript> Compile(RunMode mode, const Call& call) const;
  std::optional<CompiledScript> Compile(RunMode mode) const { return Compile(mode, Call()); }
  // Asks the questions and, if all were answered, returns what the script says, for StoreConfiguration. A question that
  // `start_values` doesn't name begins with its last answer.
  std::optional<CompiledScript> RunConfiguration(const StartValues& start_values = {}) const;

 private:
  std::optional<CompiledScript> Compile(RunMode mode, const Call& call, const StartValues& start_values) const;

  Configuration& configuration_;
  const std::string name_;
  ScriptUser& user_;
};

inline constexpr char kModemFileName[] = "UMODEM.MDM";
// Reads a file of the configuration's folder. None when it isn't there.
std::optional<std::string> ReadScriptText(const Configuration& configuration, std::string_view name);

}  // namespace duvariv
