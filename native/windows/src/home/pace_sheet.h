#pragma once
#include <vector>

#include "ui/clicks.h"

namespace pvw {

class ClientLog;
class KnownRoads;
class PacePlanState;

// The sheet with the pace plan of a road, opened from its page. Main thread.
class PaceSheet {
 public:
  PaceSheet(PacePlanState& pace, const KnownRoads& roads, Ui& ui, ClientLog& log)
      : pace_(pace), roads_(roads), ui_(ui), log_(log) {}

  void follow();  // once a frame: the plan is for the rider's numbers, and waits for the road's heights
  std::vector<Click> clicks();

 private:
  void open(const std::string& road);

  PacePlanState& pace_;
  const KnownRoads& roads_;
  Ui& ui_;
  ClientLog& log_;
};

}  // namespace pvw
