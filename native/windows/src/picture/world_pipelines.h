#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "picture/pipelines.h"
#include "picture/shader_facts.h"

namespace pvw {

// What one kind of world is drawn with: its shaders know beforehand what they draw.
struct WorldPipelines {
  Pipelines all;
};

// Makes them, each kind once, for devices without a graphics card. The stages of a ride share them. From any
// thread.
class PipelineKinds {
 public:
  // The first kind is made already, with this library and the facts in it.
  PipelineKinds(const ShaderLibrary& library, const Pipelines& first);

  // Null when a shader failed; the log says which.
  std::shared_ptr<const WorldPipelines> of(const ShaderFacts& facts, RenderLog& log);

 private:
  const std::string folder_, builtFolder_, cacheFolder_;
  std::mutex mutex_;
  std::map<std::string, std::shared_ptr<const WorldPipelines>> made_;  // by the text of their facts
};

}  // namespace pvw
