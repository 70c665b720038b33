#pragma once
#include <string>

#include "worlds/prepare_world.h"

namespace pvw {

class Errors;
class WorldLoad;
struct Options;

// Shows the steps of a preparation on the loading page and prints them; the details of failures end up in the errors.
class LoadingPage : public PrepareSink {
 public:
  LoadingPage(WorldLoad& page, Errors& errors) : page_(page), errors_(errors) {}
  void say(const std::string& line) override;
  void status(const std::string& text, double fraction) override;
  void fail(const std::string& text) override;
  void explain(const std::string& text) override;

 private:
  WorldLoad& page_;
  Errors& errors_;
};

PrepareInput prepareInput(const Options& options, const std::string& worldId);

}  // namespace pvw
