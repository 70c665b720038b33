// What throws shadows, depth only, into the sun's map or a rider's tile. f.shadowVP is that of the map.
// d.b: z cut out by alpha, w share of gaps between leaves. d.e.y as cards.hlsl has it.

Texture2D<float4> tPhoto : register(t0);

struct ShadowOut {
  float4 pos : SV_Position;
  float2 uv : TEXCOORD;
  float2 leaf : LEAF;    // metres on the picture
  float phase : PHASE;
};

float4 toMap(float3 world) { return mul(f.shadowVP, float4(world, 1)); }

float4 sh_pos_v(float3 pos : POSITION) : SV_Position { return toMap(pos - f.origin.xyz); }

// The card turns towards the sun, so that a tree's shadow is as wide as the tree.
ShadowOut sh_card_v(uint id : SV_VertexID) {
  ShadowOut o;
  CardInstance i = cardOf(id);
  float2 uv = corner[id % 6];
  float3 foot = i.posSx.xyz - f.origin.xyz;
  float3 right = normalize(float3(-f.sunDir.z, 0, f.sunDir.x) + float3(1e-5, 0, 0));
  if (d.b.x > 0.5) right = float3(cos(i.syYaw.y), 0, -sin(i.syYaw.y));
  float x = (uv.x - d.a.z) * d.a.x * i.posSx.w;
  float y = uv.y * d.a.y * i.syYaw.x;
  o.pos = toMap(foot + right * x + float3(0, y, 0));
  o.uv = float2((uv.x + i.syYaw.w) / max(d.e.y, 1), 1 - uv.y);
  o.leaf = float2(x, y);
  o.phase = 97 * eH(floor(i.posSx.xz));
  if (jointHides(foot.xz, false)) o.pos = float4(0, 0, 2, 1);
  return o;
}

ShadowOut sh_model_v(ModelIn i) {
  ShadowOut o;
  o.pos = toMap(i.posSx.xyz - f.origin.xyz + turned(i.pos * i.posSx.w, i.syYaw.xy));
  o.uv = i.uv;
  o.leaf = 0;
  o.phase = 0;
  return o;
}

struct SkinIn {
  float3 pos : POSITION;
  uint4 joints : JOINTS;
  float4 weights : WEIGHTS;
};

float4 sh_skin_v(SkinIn i) : SV_Position { return toMap(mul(poseOf(i.joints, i.weights), float4(i.pos, 1))); }

// Nothing is drawn; what is discarded throws no shadow.
void sh_alpha_f(ShadowOut i) {
  if (d.b.z > 0.5 && tPhoto.Sample(sClamp, i.uv).a < 0.5) discard;
  if (!PLAIN && d.b.w > 0) {
    float gaps = 0.6 * cnN(i.leaf / 0.9 + i.phase) + 0.4 * cnN(i.leaf / 2.7 + 1.7 * i.phase);
    if (gaps < 0.66 * d.b.w) discard;
  }
}
