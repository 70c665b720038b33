#include "picture/shader_library.h"

#include <cstdlib>

#include "pv/base/file.h"
#include "support.h"

namespace {

using platform::ShaderStage;

struct Library {
  pvw::RenderLog log;
  pvw::ShaderLibrary shaders{log};
};

TEST(shader_library, everyShaderOfTheProgramIsValid) {
  const support::TemporaryHome home;
  Library library;
  const auto entries = library.shaders.entries();
  EXPECT_GT(entries.size(), 20u);
  for (const pvw::ShaderEntry& entry : entries) {
    SCOPED_TRACE(entry.file + " " + entry.name);
    platform::ShaderCode code;
    ASSERT_TRUE(library.shaders.compile(entry.file, entry.name, entry.stage, code))
        << library.log.errors.back();
    const std::string file = home.file("shader.spv");
    ASSERT_TRUE(pv::writeFile(file, code.data(), code.size() * sizeof(code[0])));
    EXPECT_EQ(std::system(("spirv-val --target-env vulkan1.1 " + file).c_str()), 0);
  }
  EXPECT_EQ(library.shaders.messages(), "");
}

TEST(shader_library, cutAndForeignCacheFilesAreReplacedInSilence) {
  const support::TemporaryHome home;
  const auto hitsOfStart = [&] {
    Library library;
    library.shaders.cacheFolder = home.file("shaders");
    platform::ShaderCode code;
    EXPECT_TRUE(library.shaders.compile("hud.hlsl", "blit_v", ShaderStage::vertex, code));
    EXPECT_TRUE(library.log.errors.empty() && library.log.warnings.empty());
    return library.shaders.cacheHits();
  };
  EXPECT_EQ(hitsOfStart(), 0);
  EXPECT_EQ(hitsOfStart(), 1);
  const auto files = pv::listFolder(home.file("shaders"));
  ASSERT_EQ(files.size(), 1u);
  const std::string file = home.file("shaders/" + files[0].name);
  pv::Bytes whole;
  ASSERT_TRUE(pv::readFile(file, whole));
  for (const std::size_t kept : {std::size_t{0}, std::size_t{40}, whole.size() / 2, whole.size() - 4}) {
    ASSERT_TRUE(pv::writeFile(file, whole.data(), kept));
    EXPECT_EQ(hitsOfStart(), 0) << kept;
    EXPECT_EQ(hitsOfStart(), 1) << kept;
  }
  ASSERT_TRUE(pv::writeFile(file, std::string(400, 'x')));
  EXPECT_EQ(hitsOfStart(), 0);
}

TEST(shader_library, textsFromAFolderAreNeverMixedWithTheBuiltInOnes) {
  const support::TemporaryHome home;
  Library library;
  library.shaders.folder = home.path();
  library.shaders.cacheFolder = home.file("cache");
  platform::ShaderCode code;
  EXPECT_FALSE(library.shaders.compile("hud.hlsl", "blit_v", ShaderStage::vertex, code));
  EXPECT_EQ(library.log.errors.back(), "shader source missing: common/constants.hlsl");

  for (const char* name : {"constants", "land", "air", "lamp", "shadows", "light", "riders"}) {
    const std::string text = std::string("static const float ") + name + " = 1;\n\n";
    const std::string path = home.file("common/" + std::string(name) + ".hlsl");
    pv::makeParentDirs(path);
    ASSERT_TRUE(pv::writeFile(path, text));
  }
  ASSERT_TRUE(pv::writeFile(home.file("hud.hlsl"), "float4 blit_v() : SV_Position {\n  return on;\n}\n"));
  EXPECT_FALSE(library.shaders.compile("hud.hlsl", "blit_v", ShaderStage::vertex, code));
  EXPECT_NE(library.log.errors.back().find("hud.hlsl:2"), std::string::npos) << library.log.errors.back();

  ASSERT_TRUE(pv::writeFile(home.file("hud.hlsl"), "float4 blit_v() : SV_Position {\n  return light;\n}\n"));
  EXPECT_TRUE(library.shaders.compile("hud.hlsl", "blit_v", ShaderStage::vertex, code));
  EXPECT_FALSE(pv::isFolder(home.file("cache")));
}

}  // namespace
