#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "pv/stage/scene.h"
#include "pv/stage/stage_build.h"
#include "shared/pack_writer.h"

namespace support {

// A plan's table. Every column is as long as names.
struct SmallPlan {
  std::string table;       // "forest/plan/cards"
  std::string nameColumn;  // "species"
  std::vector<std::string> names;
  std::map<std::string, std::vector<float>> columns;  // what is not given is 1 in each row
};
void addPlan(tools::PackWriter& writer, const SmallPlan& plan);

// 20 m of road with one of everything that a package may hold.
std::shared_ptr<pv::Pack> smallPackage();

// Content with small card sets, and one model for each given name, all in a home of the test's own.
class SmallContent {
 public:
  explicit SmallContent(const std::string& folder);
  void addCards(const std::string& folder, const std::string& cards);   // the items of the list
  void addModels(const std::string& folder, const std::string& kinds);  // "id kind" pairs between blanks

  std::unique_ptr<pv::SceneData> build(std::shared_ptr<pv::Pack> pack, const char* look = "{}",
                                       const pv::StageBuildOptions& options = {}) const;

 private:
  std::string folder_;
};

}  // namespace support
