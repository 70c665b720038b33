// Instanced models (rocks, bushes, animals, structures) and skinned riders.
// d.a: cut-out, wind amplitude, emissive, wrap of the ambient light. d.b: textured, how far towards the sun shadows
// are looked up (riders: past their own body). d.tint: base colour. d.e: hair, rider in an environment's tone, -, a
// synthetic test rider.

Texture2D<float4> tPhoto : register(t0);
SamplerState sNearest : register(s5);
SamplerState sAtlas : register(s6);
SamplerState sMask : register(s7);
SamplerState sWeave : register(s8);

struct ModelOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 normal : NORMAL;
  float2 uv : TEXCOORD;
  float3 tint : COLOR;
};

ModelOut model_v(ModelIn i) {
  ModelOut o;
  float3 foot = i.posSx.xyz - f.origin.xyz;
  float3 local = turned(i.pos * i.posSx.w, i.syYaw.xy);
  o.world = foot + local + windOffset(foot, max(local.y, 0), d.a.y, f.camPos.w);
  o.pos = toClip(o.world);
  o.normal = turned(i.normal, i.syYaw.xy);
  o.uv = i.uv;
  o.tint = i.tint.rgb;
  if (jointHides(foot.xz, false)) o.pos = nowhere;
  return o;
}

struct SkinIn {
  float3 pos : POSITION;
  float3 normal : NORMAL;
  float2 uv : TEXCOORD;
  uint4 joints : JOINTS;
  float4 weights : WEIGHTS;
};

ModelOut skin_v(SkinIn i) {
  ModelOut o;
  o.world = posed(float4(i.pos, 1), i.joints, i.weights);
  o.pos = toClip(o.world);
  o.normal = posed(float4(i.normal, 0), i.joints, i.weights);
  o.uv = i.uv;
  o.tint = 1;
  return o;
}

float4 model_f(ModelOut i, bool front : SV_IsFrontFace) : SV_Target {
  float4 photo = 1;
  if (d.b.x > 0.5) photo = tPhoto.Sample(sRepeat, i.uv);
  bool cutOut = d.a.x > 0.5, hair = d.e.x > 0.5;
  if (cutOut && photo.a < 0.08) discard;
  if (hair && photo.a < 0.38) discard;
  float3 albedo = unpremultiply(photo) * d.tint.rgb * i.tint;
  if (d.e.w > 0.5) albedo = lerp(albedo, luminance(albedo) * float3(0.5, 0.8, 1.6), 0.8);
  float3 n = normalize(front ? i.normal : -i.normal);
  float3 shadowPos = i.world + f.sunDir.xyz * d.b.y;
  float ambient = 1 + d.a.w, emissive = d.a.z;
  if (f.e.tone.x > 0.5 && d.e.y > 0.5) {
    albedo = lerp(albedo, luminance(albedo).xxx, f.e.tree.x / 3);
    ambient *= lerp(0.42, 1, smoothstep(-0.7, 0.6, n.y));
    emissive = 0;
  }
  float3 c = shadeW(albedo, n, i.world, shadowPos, cutOut ? f.grassTint.w : 0, ambient, 1, d.b.y > 0 ? 1.6 : 0, 1);
  c += albedo * emissive * lerp(1, 0.04, f.n.on.y);  // a help in the shade of the day, not a lamp
  float a = cutOut ? saturate((photo.a - 0.5) / max(fwidth(photo.a), 0.001) + 0.5) : 1;
  return float4(finish(c, i.world, i.pos.xy), a);
}
