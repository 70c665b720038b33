#pragma once
#include <span>
#include <string>

#include "toolbox/options.h"

namespace pvw {

// One option of the command line. The parser, the usage text and their tests walk the same rows.
struct OptionRow {
  const char* name;
  const char* value;  // what follows it, as the usage text calls it; "" for a switch
  const char* help;   // "": not in the usage text
  // Stores the value and answers why it is refused, or "".
  std::string (*store)(Options& options, const std::string& value);
};

std::span<const OptionRow> optionTable();

}  // namespace pvw
