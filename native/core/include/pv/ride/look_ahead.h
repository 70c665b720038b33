#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace pv {

struct RouteLine;
struct RoadTraversals;

// Which 200 m segments of the road are near the rider, so that only their plants, models and far scenery are
// drawn. One for each stage that is drawn, updated once a frame before the passes. Where the route rides a
// road twice, segments belong to the road, and the answers come from sets.
class LookAhead {
 public:
  bool reversed = false;  // the stage is ridden back; set before update

  // distance: the rider's place along the route's own line, also when it is ridden back. traversals may be
  // null.
  void update(const RouteLine& route, const RoadTraversals* traversals, float distance, float speedKmh);

  // Whether what stands in a segment is drawn now.
  bool showsCards(std::int32_t segment) const { return inside(segment, cards_, 1, kept_); }
  bool showsModels(std::int32_t segment) const { return inside(segment, models_, 1, ahead_); }
  bool castsCards(std::int32_t segment) const { return inside(segment, cardShadows_, 1, 2); }
  bool castsModels(std::int32_t segment) const { return inside(segment, modelShadows_, 1, 1); }
  bool nearDrape(float drapeDistance) const;

  std::int32_t segment() const { return segment_; }
  std::int32_t ahead() const { return ahead_; }  // segments that the rider covers soon
  std::int32_t kept() const { return kept_; }    // segments whose plants are drawn
  float farEdge() const { return farEdge_; }     // metres to the end of these, where plants dissolve

 private:
  using Segments = std::set<std::int32_t>;
  bool inside(std::int32_t segment, const Segments& mapped, std::int32_t behind, std::int32_t ahead) const;
  void mapSegments(const RoadTraversals& traversals);

  std::int32_t segment_ = 0, ahead_ = 1, kept_ = 3;
  float farEdge_ = 250;
  float distance_ = 0, speedKmh_ = 0;
  double lapM_ = 0;  // 0 where the road is no loop
  bool roadMapped_ = false;
  Segments cards_, models_, cardShadows_, modelShadows_;
  std::vector<std::pair<double, double>> drapeRanges_;
  struct Key {
    const RoadTraversals* traversals;
    std::int32_t segment, ahead, kept;
    bool reversed;
    bool operator==(const Key&) const = default;
  };
  std::optional<Key> mappedFor_;
};

}  // namespace pv
