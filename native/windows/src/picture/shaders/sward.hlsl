// The grass beside the road: upright pictures of tufts that grow out of the drawn ground.
// d.a: x how many stand on each sod in this draw, y land of an imported road, z the first sod. d.b: the most there are
// on a square metre, up to which distance, and where the last one ends.

Texture2D<float4> tTufts : register(t0);  // twelve pictures, the last four of what stands above the grass
Texture2D<float4> tLand : register(t4);   // as tDirt in terrain.hlsl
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

// What grows in a place: how high and wide, and which picture.
struct Growth {
  float height, width;
  uint picture;
};

float lushAt(float2 xz) {
  float2 turned = float2(0.8 * xz.x - 0.6 * xz.y, 0.6 * xz.x + 0.8 * xz.y);
  return smoothstep(0.35, 0.72, eN(0.083 * turned + 11));
}

// beside: metres from the asphalt's edge.
Growth growthAt(float2 xz, float beside, bool tall, inout uint seed) {
  Growth g;
  float size = chance(seed), kind = chance(seed), which = chance(seed);
  float lush = lushAt(xz), drift = eN(0.11 * xz + 40);
  // A strip beside the road is mown.
  float meadow = smoothstep(0.4, 3.0, beside + 1.6 * (eN(0.31 * xz) - 0.5));
  g.height = lerp(0.19, lerp(0.30, 0.55, lush), meadow) * (0.55 + 0.6 * size + 0.7 * smoothstep(0.86, 1, size));
  g.width = lerp(0.50, 0.62, meadow) * (0.8 + 0.4 * size);
  g.picture = uint(which * 4);
  // Flowers stand in drifts.
  if (which > 0.62 && drift > 0.60 && lush < 0.6) g.picture = 4 + uint(kind * 2);
  if (which > 0.62 && drift < 0.33) g.picture = 6 + uint(kind * 2);
  if (tall && meadow > 0.9 && which < 0.5 * smoothstep(0.45, 0.75, eN(0.19 * xz + 90))) {
    g.picture = 8 + uint(4 * saturate(1.6 * eN(0.037 * xz + 7) - 0.3 + 0.2 * (kind - 0.5)) * 0.999);
    g.height = 0.50 + 0.40 * size;
    g.width = 1.2;
  }
  return g;
}

// How much of a place is grass; beside imported roads the map of the land says where woods begin, and none stand where
// all is open: see coverOwnLand.
float grassAt(float cover, float4 land) {
  float grass = frac(cover) * 1.001;
  if (!OWN_COLOURS) return saturate(1.3 * grass);
  return max(smoothstep(0.06, 0.16, grass + land.r - 1), smoothstep(0.95, 0.99, grass));
}

TuftOut sward_v(uint id : SV_VertexID) {
  TuftOut o = (TuftOut)0;
  o.pos = nowhere;
  uint perSod = uint(d.a.x), number = id / 6, sod = uint(d.a.z) + number / perSod, tuft = number % perSod;
  int at = int(sod) * 4;
  float4 a = sods.Load(at), b = sods.Load(at + 1), c = sods.Load(at + 2), ground = sods.Load(at + 3);
  uint seed = sod * 1024 + tuft;
  float u = chance(seed), v = chance(seed);
  if (u + v > 1) {
    u = 1 - u;
    v = 1 - v;
  }
  float4 place = a + (b - a) * u + (c - a) * v;
  float3 foot = place.xyz - f.origin.xyz, face = cross(b.xyz - a.xyz, c.xyz - a.xyz);
  float dist = distance(foot.xz, f.camPos.xz), thin = min(1, d.b.y / max(dist, 1));
  float here = d.b.x * thin * thin * saturate(2 - 2 * dist / d.b.z) * 0.5 * abs(face.y);
  // The last tufts shrink before they go.
  float nth = tuft + frac(0.618 * (sod & 1023)), grown = saturate(3 - 3 * nth / max(here, 1e-3));
  float beside = place.w - asphaltEndsM;
  float2 xz = OWN_COLOURS ? place.xz : foot.xz;
  float4 land = OWN_COLOURS ? tLand.SampleLevel(sRepeat, foot.xz / 8000, 0) : 0;
  float open = grassAt(ground.w, land);
  // In woods single tufts stand.
  float share = max(1.6 * sproutingAt(xz, beside), beside > 0 ? 0.12 : 0) * (OWN_COLOURS ? lerp(0.3, 1, open) : open);
  if (grown < 0.2 || chance(seed) > share || jointHides(foot.xz, false)) return o;
  float shaded = f.canopyP.w > 0.5 ? canopyAt(foot.xz).r : 0;
  if (chance(seed) < 0.8 * smoothstep(0.25, 0.7, shaded)) return o;
  Growth g = growthAt(xz, beside, nth < 0.3 * abs(face.y), seed);
  // Where cattle graze only some patches grow tall.
  if (PAINTED) g.height *= lerp(1, lerp(0.68, 1.1, lushAt(xz)), smoothstep(-220, 0, place.y - f.e.levels.x));

  float2 corner2 = corner[id % 6];
  float turn = chance(seed), angle = 1.3 * (turn - 0.5);
  float2 right = normalize(f.camRight.xz);
  right = float2(right.x * cos(angle) - right.y * sin(angle), right.x * sin(angle) + right.y * cos(angle));
  float tall = g.height * grown;
  float3 world = foot + float3(right.x, 0, right.y) * ((corner2.x - 0.5) * g.width * (1 + dist / 60));
  world.y += corner2.y * tall - 0.02;
  world += windOffset(foot, corner2.y * tall, 0.35, f.camPos.w);
  float3 n = upward(face);
  float tone = 1 + 0.36 * min(1, 60 / dist) * (chance(seed) - 0.5);
  if (PAINTED) {
    o.colour = paintedTurf(foot, n, tone);
  } else {
    float3 albedo = (OWN_COLOURS ? lerp(float3(0.085, 0.115, 0.040), ground.rgb, open) : ground.rgb) *
                    meadowTone(xz, 0.1, 0) * tone;
    albedo = OWN_COLOURS ? albedo * cropOn(floor(ground.w) / 255, land, dist)
                         : fieldsOn(albedo * f.grassMacro.rgb, xz, n, dist);
    o.colour = shadeW(albedo, bladeNormal(n, 1), foot, foot, 0, 1, 1, 1, riderShadow(foot));
  }
  o.world = world;
  o.pos = toClip(world);
  float mirrored = turn > 0.5 ? corner2.x : 1 - corner2.x;
  o.uv = float3((g.picture % 4 + mirrored) / 4, (g.picture / 4 + 1 - corner2.y) / 3, corner2.y);
  return o;
}

float4 tuftColour(TuftOut i, float4 photo, float a) {
  const float3 mean = float3(0.125, 0.147, 0.043);  // of the pictures' green
  float far = smoothstep(10, 52, distance(i.world, f.camPos.xyz));
  float3 tone = unpremultiply(photo) / mean;
  tone = lerp(tone / (1 + 0.08 * max(tone.g - 1, 0)), 1, PLAIN ? 0.2 + 0.7 * far : 0.5 * far);  // flowers are no lamps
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
