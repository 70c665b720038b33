#pragma once
#include <string>
#include <vector>

namespace pvw {

struct GpuWorld;

// What holds for all pixels of a world as long as it is ridden, as the top of common/constants.hlsl asks for it. A
// processor that draws goes both ways at every branch of a shader; with the answers written down before, the
// compiler leaves out the other way.
struct ShaderFacts {
  bool painted = false;  // by rules, instead of with photographs
  bool groundMap = false, farForest = false, canopyPages = false;
  bool ownColours = false;  // land of an imported road

  std::string text() const;  // lines before every shader; they also ask for the plain ways
};

ShaderFacts factsOf(const GpuWorld& world);

// Of the worlds that there are: their shaders are made when the program is built.
std::vector<ShaderFacts> factsOfUsualWorlds();

}  // namespace pvw
