#include "picture/world_pipelines.h"

namespace pvw {

PipelineKinds::PipelineKinds(const ShaderLibrary& library, const Pipelines& first)
    : folder_(library.folder), builtFolder_(library.builtFolder), cacheFolder_(library.cacheFolder) {
  made_[library.facts] = std::make_shared<WorldPipelines>(first);
}

std::shared_ptr<const WorldPipelines> PipelineKinds::of(const ShaderFacts& facts, RenderLog& log) {
  const std::lock_guard lock(mutex_);
  std::shared_ptr<const WorldPipelines>& known = made_[facts.text()];
  if (known) return known;
  ShaderLibrary library(log);
  library.folder = folder_;
  library.builtFolder = builtFolder_;
  library.cacheFolder = cacheFolder_;
  library.facts = facts.text();
  auto made = std::make_shared<WorldPipelines>();
  if (made->all.create(library, log)) known = std::move(made);
  return known;
}

}  // namespace pvw
