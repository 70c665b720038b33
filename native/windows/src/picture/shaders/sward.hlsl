// The grass beside the road: upright pictures of tufts that grow out of the drawn ground.
// d.a: how many stand on each sod in this draw; the most there are, up to which distance, and where the last one ends.

Texture2D<float4> tTufts : register(t0);  // twelve pictures, the last four of what stands above the grass
Buffer<float4> sods : register(t19);      // a triangle of ground each: see Sod

static const float asphaltEndsM = 3.2;  // from the road's middle

struct TuftOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 colour : COLOR;  // of the ground it stands on, lit
  float3 uv : TEXCOORD;   // on the sheet; 0 at the foot, 1 at the tips
};

float chance(inout uint seed) {
  seed = seed * 747796405u + 2891336453u;
  uint word = ((seed >> ((seed >> 28u) + 4u)) ^ seed) * 277803737u;
  return float((word >> 22u) ^ word) / 4294967296.0;
}

// Painted land has a colour for each place, and its own sun behind the mountains.
float3 paintedTurf(float3 foot, float3 n, float light) {
  float big = 0.5, mid = 0.5, sun = envSunlit(foot);
  if (!PLAIN) {
    big = eFbm(foot.xz * 0.0023), mid = eFbm(foot.xz * 0.021 + 3);
    sun *= riderShadow(foot);
  }
  float3 c = paintedMeadow(foot.y + f.origin.y, big, mid) * meadowTone(foot.xz, 0.1, 0) * light;
  return envLit(c * eveningBelowCrowns(foot.xz), n, foot, foot, sun, 0);
}

// What grows in a place: its share of full height, and which picture.
struct Growth {
  float height, width;
  uint picture;
};

TuftOut sward_v(uint id : SV_VertexID) {
  TuftOut o = (TuftOut)0;
  o.pos = nowhere;
  uint perSod = uint(d.a.x), number = id / 6, sod = number / perSod, tuft = number % perSod;
  int at = int(sod) * 4;
  float4 a = sods.Load(at), b = sods.Load(at + 1), c = sods.Load(at + 2), ground = sods.Load(at + 3);
  uint seed = sod * 64 + tuft;
  float u = chance(seed), v = chance(seed);
  if (u + v > 1) {
    u = 1 - u;
    v = 1 - v;
  }
  float4 place = a + (b - a) * u + (c - a) * v;
  float3 foot = place.xyz - f.origin.xyz;
  float dist = distance(foot.xz, f.camPos.xz), size = chance(seed), kind = chance(seed), turn = chance(seed);

  // The last tufts shrink before they go.
  float room = d.a.y * min(1, d.a.z / max(dist, 1)) * smoothstep(d.a.w, 0.6 * d.a.w, dist) - tuft;
  float grown = saturate(0.7 * room);
  float beside = place.w - asphaltEndsM;
  float2 xz = foot.xz;
  float wander = eN(0.31 * xz) + 0.5 * eN(1.3 * xz) - 0.75;
  // Gravel, then single blades, then a mown strip, then the meadow.
  float sprouting = smoothstep(-0.05, 1.0, beside + 0.9 * wander);
  if (grown <= 0 || kind > sprouting * ground.w * 1.3 || jointHides(xz, false)) return o;
  float2 turned = float2(0.8 * xz.x - 0.6 * xz.y, 0.6 * xz.x + 0.8 * xz.y);
  float stand = eN(0.083 * turned + 11), lush = smoothstep(0.35, 0.72, stand);
  float meadow = smoothstep(1.6, 4.2, beside + 1.6 * wander);
  float height = lerp(0.13, lerp(0.30, 0.55, lush), meadow) * (0.55 + 0.6 * size + 0.7 * smoothstep(0.86, 1, size));
  // Where cattle graze only some patches grow tall.
  if (PAINTED) height *= lerp(1, lerp(0.68, 1.1, lush), smoothstep(-220, 0, foot.y + f.origin.y - f.e.levels.x));
  float shaded = f.canopyP.w > 0.5 ? canopyAt(xz).r : 0;
  if (chance(seed) < 0.8 * smoothstep(0.25, 0.7, shaded)) return o;
  // Flowers stand in drifts.
  float drift = eN(0.11 * xz + 40), which = chance(seed);
  uint picture = uint(which * 4);
  if (which > 0.62 && drift > 0.60 && lush < 0.6) picture = 4 + uint(chance(seed) * 2);
  if (which > 0.62 && drift < 0.33) picture = 6 + uint(chance(seed) * 2);
  float wide = lerp(0.42, 0.62, meadow) * (0.8 + 0.4 * size) * (1 + dist / 40);
  if (tuft == 0 && meadow > 0.9 && which < 0.5 * smoothstep(0.45, 0.75, eN(0.19 * xz + 90))) {
    picture = 8 + uint(4 * saturate(1.6 * eN(0.037 * xz + 7) - 0.3 + 0.2 * (kind - 0.5)) * 0.999);
    height = 0.50 + 0.40 * size;
    wide = 1.2;
  }

  float2 corner2 = corner[id % 6];
  float angle = 1.3 * (turn - 0.5);
  float2 right = normalize(f.camRight.xz);
  right = float2(right.x * cos(angle) - right.y * sin(angle), right.x * sin(angle) + right.y * cos(angle));
  float tall = height * grown;
  float3 world = foot + float3(right.x, 0, right.y) * ((corner2.x - 0.5) * wide);
  world.y += corner2.y * tall - 0.02;
  world += windOffset(foot, corner2.y * tall, 0.35, f.camPos.w);
  float3 n = upward(cross(b.xyz - a.xyz, c.xyz - a.xyz));
  float tone = 0.85 + 0.3 * chance(seed);
  if (PAINTED) {
    o.colour = paintedTurf(foot, n, tone);
  } else {
    float3 albedo = f.grassMacro.rgb * ground.rgb * meadowTone(xz, 0.1, 0) * tone;
    o.colour = shadeW(albedo, bladeNormal(n, 1), foot, foot, 0, 1, 1, 0, riderShadow(foot));
  }
  o.world = world;
  o.pos = toClip(world);
  float mirrored = turn > 0.5 ? corner2.x : 1 - corner2.x;
  o.uv = float3((picture % 4 + mirrored) / 4, (picture / 4 + 1 - corner2.y) / 3, corner2.y);
  return o;
}

float4 tuftColour(TuftOut i, float4 photo, float a) {
  const float3 mean = float3(0.125, 0.147, 0.043);  // of the pictures' green
  float far = smoothstep(12, 60, distance(i.world, f.camPos.xyz));
  float3 tone = lerp(unpremultiply(photo) / mean, 1, 0.8 * far);
  return float4(finish(i.colour * tone, i.world, i.pos.xy), a);
}

float4 sward_f(TuftOut i) : SV_Target {
  float4 photo = tTufts.Sample(sClamp, i.uv.xy);
  if (photo.a < 0.08) discard;
  return tuftColour(i, photo, saturate((photo.a - 0.4) / max(fwidth(photo.a), 0.001) + 0.5));
}

// With one sample a pixel is covered or not.
float4 sward_one_f(TuftOut i) : SV_Target {
  float4 photo = tTufts.Sample(sClamp, i.uv.xy);
  if (photo.a < 0.4) discard;
  return tuftColour(i, photo, 1);
}
