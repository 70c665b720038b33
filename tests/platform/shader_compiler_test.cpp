#include "platform/shader_compiler.h"

#include <algorithm>

#include "support.h"

namespace {

using platform::ShaderSlotKind;
using platform::ShaderStage;

// Everything that decides about a register: both stages, unused ones, each kind of texture and buffer.
const char* const text = R"(
cbuffer FrameCB : register(b1) { float4x4 viewProj; }
cbuffer DrawCB : register(b2) { float4 a; }
SamplerState sRepeat : register(s0);
SamplerComparisonState sShadow : register(s2);
Texture2D<float4> photo : register(t0);
Texture2D<float4> unused : register(t1);
Texture2DArray cloth : register(t3);
Texture2D<float> sm : register(t8);
Texture2D<uint> jm : register(t12);
Buffer<float4> joints : register(t11);
StructuredBuffer<float> stars : register(t2);
struct In { float4 posSx : IPOSSX; float3 pos : POSITION; uint id : SV_VertexID; };
struct Out { precise float4 pos : SV_Position; float2 uv : TEXCOORD0; };
Out main_v(In i) {
  Out o;
  o.pos = mul(viewProj, float4(i.pos + i.posSx.xyz + stars[i.id], 1)) + joints[i.id];
  o.uv = i.pos.xz;
  return o;
}
float4 main_f(Out i) : SV_Target {
  uint bits = jm.Load(int3(i.uv, 0));
  return photo.Sample(sRepeat, i.uv) * a * cloth.Sample(sRepeat, float3(i.uv, 1)) *
         sm.SampleCmpLevelZero(sShadow, i.uv, 0.5) * bits;
}
)";

struct Slot {
  ShaderSlotKind kind;
  int number, binding;
  bool layers, integers;
};

void expectSlots(const std::vector<platform::ShaderSlot>& found, const std::vector<Slot>& wanted) {
  ASSERT_EQ(found.size(), wanted.size());
  for (std::size_t i = 0; i < found.size(); i++) {
    SCOPED_TRACE(found[i].binding);
    EXPECT_EQ(found[i].kind, wanted[i].kind);
    EXPECT_EQ(found[i].number, wanted[i].number);
    EXPECT_EQ(found[i].binding, wanted[i].binding);
    EXPECT_EQ(found[i].layers, wanted[i].layers);
    EXPECT_EQ(found[i].integers, wanted[i].integers);
  }
}

TEST(shader_compiler, codeNamesItsInputsAndTheRegistersThatItReads) {
  const auto vertex = platform::compileShader(text, "t.hlsl", "main_v", ShaderStage::vertex);
  ASSERT_TRUE(vertex.ok) << vertex.messages;
  const auto needs = platform::shaderNeeds(vertex.code);
  ASSERT_TRUE(needs);
  EXPECT_EQ(needs->stage, ShaderStage::vertex);
  EXPECT_EQ(needs->entry, "main_v");
  ASSERT_EQ(needs->inputs.size(), 2u);
  EXPECT_EQ(needs->inputs[0].name, "IPOSSX");
  EXPECT_EQ(needs->inputs[1].name, "POSITION");
  expectSlots(needs->slots, {{ShaderSlotKind::constants, 1, 1, false, false},
                             {ShaderSlotKind::structuredBuffer, 2, 98, false, false},
                             {ShaderSlotKind::texelBuffer, 11, 107, false, false}});

  const auto pixel = platform::compileShader(text, "t.hlsl", "main_f", ShaderStage::pixel);
  ASSERT_TRUE(pixel.ok) << pixel.messages;
  const auto pixelNeeds = platform::shaderNeeds(pixel.code);
  ASSERT_TRUE(pixelNeeds);
  expectSlots(pixelNeeds->slots, {{ShaderSlotKind::constants, 2, 2, false, false},
                                  {ShaderSlotKind::sampler, 0, 32, false, false},
                                  {ShaderSlotKind::sampler, 2, 34, false, false},
                                  {ShaderSlotKind::texture, 0, 64, false, false},
                                  {ShaderSlotKind::texture, 3, 67, true, false},
                                  {ShaderSlotKind::texture, 8, 72, false, false},
                                  {ShaderSlotKind::texture, 12, 76, false, true}});
}

TEST(shader_compiler, aTypingErrorNamesFileAndLine) {
  const std::string broken =
      "float4 x;\n#line 1 \"road.hlsl\"\nfloat4 f() : SV_Target {\n  return colour;\n}\n";
  const auto result = platform::compileShader(broken, "common.hlsl", "f", ShaderStage::pixel);
  EXPECT_FALSE(result.ok);
  EXPECT_NE(result.messages.find("road.hlsl:2"), std::string::npos) << result.messages;
}

TEST(shader_compiler, cutCodeIsRefused) {
  const auto whole = platform::compileShader(text, "t.hlsl", "main_v", ShaderStage::vertex);
  ASSERT_TRUE(whole.ok);
  const std::span<const std::uint32_t> code = whole.code;
  EXPECT_FALSE(platform::shaderNeeds({}));
  EXPECT_FALSE(platform::shaderNeeds(code.first(5)));
  EXPECT_FALSE(platform::shaderNeeds(code.first(code.size() - 1)));
  const auto unnamed = platform::shaderNeeds(platform::withoutInputNames(code));
  ASSERT_TRUE(unnamed);
  EXPECT_EQ(unnamed->inputs[0].name, "");
  EXPECT_EQ(unnamed->inputs[0].location, 0);
}

}  // namespace
