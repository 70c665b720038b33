#pragma once
#include <atomic>
#include <map>
#include <memory>

#include "pv/base/json.h"

namespace pv {

// What copies of a string, an array or an object share. The last handle deletes it.
struct Json::Node {
  std::atomic<std::uint32_t> handles = 1;
};

struct Json::StringNode : Node {
  explicit StringNode(std::string value) : text(std::move(value)) {}
  std::string text;
};

struct Json::ArrayNode : Node {
  std::vector<Json> items;
};

struct Json::ObjectNode : Node {
  using Member = std::pair<std::string, Json>;

  Member* find(std::string_view key);
  void set(std::string key, Json value);

  std::vector<Member> members;

 private:
  // Most objects are small: looking at each key is quicker there than any index.
  static constexpr std::size_t indexedFrom = 24;
  using Index = std::map<std::string, std::size_t, std::less<>>;  // to the position in members
  std::unique_ptr<Index> index_;
};

}  // namespace pv
