// The requests to the sign-up server: lines of a four-letter key and a value, ended by a line with a full stop.
//
//   INFO ENGB HSTN
//   HOST daisy 3 3
//   .
//
// All of it travels in the clear, since that is what the server speaks.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "duvariv/signup/sign_up_details.h"
#include "duvariv/signup/sign_up_files.h"

namespace duvariv {

class SignUpRequest {
 public:
  static SignUpRequest Update(const SignUpFile& file, std::string_view local_version);
  static SignUpRequest Check(const SignUpDetails& details);
  static SignUpRequest Hostnames(const SignUpDetails& details);
  static SignUpRequest Commit(const SignUpDetails& details, const std::string& host_name);

  std::string Bytes() const;
  const std::string& last_line() const { return lines_.back(); }

 private:
  SignUpRequest(std::string_view key, std::string_view subject);

  void Add(std::string_view key, std::string_view value);
  void AddHost(const std::string& name);
  void AddDetails(const SignUpDetails& details);
  void AddPerson(const std::string& prefix, const SignUpPerson& person);
  void AddContactNumbers(const SignUpDetails& details);

  std::vector<std::string> lines_;
};

// The field that the server means by a key in its reply. None for a key that isn't a field's.
std::optional<SignUpProblem> ProblemWith(std::string_view key, std::string text, const SignUpDetails& details);

// For the log: without card data, security phrase and password, which a server may quote.
std::string MaskSecrets(std::string line, const SignUpDetails& details);

}  // namespace duvariv
