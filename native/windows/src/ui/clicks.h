#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ui/ui.h"

namespace pvw {

// One thing that a screen may ask for, and who does it. What he can't do just now is his own matter.
struct Click {
  Action kind;
  std::string_view word;  // of kinds that carry a command word in their text, else ""; a literal
  std::function<void(const UiAction& action)> act;
};

// The lists of all owners, joined: each thing is done by one of them.
class Clicks {
 public:
  Clicks() = default;
  explicit Clicks(std::vector<Click> clicks) { add(std::move(clicks)); }
  void add(std::vector<Click> clicks);

  bool act(const UiAction& action) const;  // false: nobody does it
  bool knows(Action kind) const;
  const std::string& twice() const { return twice_; }  // what two owners wanted to do; "" for a sound program

 private:
  std::map<std::pair<Action, std::string_view>, std::function<void(const UiAction& action)>> owners_;
  std::string twice_;
};

}  // namespace pvw
