#pragma once
#include <string>
#include <vector>

#include "ui/clicks.h"

namespace platform {
struct DialogOwner;
}

namespace pvw {

class ClientLog;
class YourRoads;

// What the rider does with his roads: adds one, renames it, deletes it. Main thread.
class RoadActions {
 public:
  RoadActions(YourRoads& roads, Ui& ui, const platform::DialogOwner& dialogs, ClientLog& log)
      : roads_(roads), ui_(ui), dialogs_(dialogs), log_(log) {}

  void import(const std::string& gpx);  // keeps the file's road and opens its page, or says why it is none
  std::vector<Click> clicks();          // all but riding it

 private:
  void choose();
  void rename(const std::string& id, const std::string& name);
  void remove(const std::string& id);

  YourRoads& roads_;
  Ui& ui_;
  const platform::DialogOwner& dialogs_;
  ClientLog& log_;
};

}  // namespace pvw
