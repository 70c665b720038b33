#include "worlds/store/partial_files.h"

#include <condition_variable>
#include <mutex>
#include <utility>

#include "pv/base/file.h"

namespace pvw {
namespace {

struct Table {
  std::mutex lock;
  std::condition_variable_any freed;
  std::set<std::string> paths;
};

Table& table() {
  static Table one;
  return one;
}

}  // namespace

PartialFileUse::PartialFileUse(std::string partialPath, std::stop_token stop)
    : path_(std::move(partialPath)) {
  std::unique_lock lock(table().lock);
  waited_ = table().paths.count(path_) != 0;
  held_ = table().freed.wait(lock, std::move(stop), [&] { return !table().paths.count(path_); });
  if (held_) table().paths.insert(path_);
}

PartialFileUse::~PartialFileUse() {
  if (!held_) return;
  {
    const std::lock_guard lock(table().lock);
    table().paths.erase(path_);
  }
  table().freed.notify_all();
}

std::set<std::string> partialKeysInUse() {
  const std::lock_guard lock(table().lock);
  std::set<std::string> keys;
  for (const std::string& path : table().paths) keys.insert(pv::fileName(path));
  return keys;
}

}  // namespace pvw
