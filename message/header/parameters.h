// The parameters of MIME headers: "attachment; filename=plan.txt".
//
// A long or non-ASCII value comes in sections and with its character set, "title*0*=iso-8859-1'en'Caf%E9; title*1=s".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "message/namespace.h"

namespace message {

struct Parameter {
  std::string name;
  std::string value;
  bool operator==(const Parameter&) const = default;
};
using Parameters = std::vector<Parameter>;

// The value, or null. Names are compared without regard to case.
const std::string* FindParameter(const Parameters& parameters, std::string_view name);

// Joins sections and decodes values, from the names and values as they were written.
Parameters AssembleParameters(const Parameters& written);

// As "name=value", quoted or encoded as needed. Content-Type has encoded words in quotes, which older readers know;
// Content-Disposition the form above.
std::string FormatTypeParameter(const Parameter& parameter);
std::string FormatDispositionParameter(const Parameter& parameter);

}  // namespace message
