// What stands on land that is painted by rules: plants, walls and houses.

Texture2D<float4> tSheet : register(t0);  // all plants; colours are square roots
Texture2D<float4> tRock : register(t1);
Buffer<float4> tSpecies : register(t17);  // four a species: see Species
Buffer<float4> tPlaces : register(t20);   // of each plant: x, y, z; height, negative when mirrored
Buffer<uint4> tLooks : register(t21);     // its species and tint

// --- plants: a card of six vertices for each ---

struct Species {
  float4 uv;    // left, top, right, bottom on the sheet
  float4 tint;  // w: width / height
  float4 lo;    // w: 0 tree, 1 tufts, 2 bunch grass, 3 as it is, 4 shrub
  float4 hi;    // w: how far towards the palette
};
Species speciesAt(uint number) {
  Species s;
  s.uv = tSpecies.Load(int(number) * 4);
  s.tint = tSpecies.Load(int(number) * 4 + 1);
  s.lo = tSpecies.Load(int(number) * 4 + 2);
  s.hi = tSpecies.Load(int(number) * 4 + 3);
  return s;
}

struct Plant {
  float3 world, shade, normal;
  float2 uv, corner;
  float shown;  // 0: faded out
};

// d.a: wind, fades as the verge does, faces the sun for its shadow.
Plant envPlant(uint id, float4 place, uint species) {
  static const float2 corners[6] = {float2(-0.5, 0), float2(0.5, 0), float2(0.5, 1),
                                    float2(-0.5, 0), float2(0.5, 1), float2(-0.5, 1)};
  Plant o;
  float2 c = corners[id];
  float4 uv = tSpecies.Load(int(species) * 4);
  float aspect = tSpecies.Load(int(species) * 4 + 1).w;
  float3 at = place.xyz - f.origin.xyz;
  float h = abs(place.w), flip = place.w < 0 ? -1 : 1, seed = frac(0.137 * place.x + 0.291 * place.z);
  float2 away = f.camPos.xz - at.xz;
  float distant = length(away);
  if (d.a.z > 0.5) away = f.sunDir.xz;
  away = normalize(away + 1e-5);
  float3 towards = float3(away.x, 0, away.y), right = float3(towards.z, 0, -towards.x);

  o.shown = 1;
  if (d.a.y > 0.5) {
    o.shown = 1 - smoothstep(f.e.fade.x, f.e.fade.y, distant * (0.86 + 0.28 * seed));
  } else if (f.e.fade.w > 0 && d.a.z < 0.5) {
    o.shown = 1 - smoothstep(f.e.fade.z, f.e.fade.w, distant * (0.8 + 0.2 * seed));
  }
  float t = f.camPos.w;
  float sway = sin(1.3 * t + 0.21 * at.x + 0.17 * at.z) + 0.5 * sin(2.9 * t + 0.8 * at.x);
  o.world = at + right * (c.x * h * aspect * o.shown * flip + sway * 0.012 * h * c.y * c.y * d.a.x);
  o.world.y += (c.y - 0.015) * h * o.shown;

  o.normal = normalize(right * 1.7 * c.x * flip + float3(0, 1.25 * (c.y - 0.30), 0) + 0.62 * towards);
  // Without the sun all face the same light, or each second crown would be black.
  float sunless = max(afterSunset(), f.n.on.y);
  if (flip < 0 && f.e.tree.w > 0.5)
    o.normal = normalize(o.normal * (2 * sunless - 1) + float3(0, sunless * (1 - sunless), 0));
  o.corner = c;
  o.uv = float2(lerp(uv.x, uv.z, c.x + 0.5), lerp(uv.w, uv.y, c.y));
  // Shadows are looked up on the sun's side of the trunk: a crown must not shade itself.
  float2 s = normalize(f.sunDir.xz + 1e-5);
  o.shade = o.world;
  o.shade.xz += s * (0.4 - dot(o.world.xz - at.xz, s));
  return o;
}

struct PlantOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 shade : SHADE;
  float3 normal : NORMAL;
  float2 uv : TEXCOORD0;
  float2 corner : TEXCOORD1;  // x doubled and mirrored
  nointerpolation uint2 look : LOOK;
  nointerpolation float3 meadow : MEADOW;  // the colour of the ground at its foot
};

float3 meadowBelow(float3 foot) {
  float3 c = paintedMeadow(foot.y + f.origin.y, eFbm(foot.xz * 0.0023), eFbm(foot.xz * 0.021 + 3));
  return c * meadowTone(foot.xz, 0.02, 0);
}

PlantOut env_plant_v(uint id : SV_VertexID) {
  PlantOut o;
  int number = int(id / 6);
  float4 place = tPlaces.Load(number);
  uint2 look = tLooks.Load(number).xy;
  Plant plant = envPlant(id % 6, place, look.x);
  o.world = plant.world;
  o.shade = plant.shade;
  o.normal = plant.normal;
  o.uv = plant.uv;
  o.corner = float2(plant.corner.x * 2 * (place.w < 0 ? -1 : 1), plant.corner.y);
  o.look = look;
  o.pos = toClip(plant.world);
  // The whole card has its trunk's depth: crowns that touch overlap instead of cutting each other.
  float3 foot = place.xyz - f.origin.xyz;
  float4 trunk = toClip(float3(foot.x, plant.world.y, foot.z));
  if (trunk.w > 1) o.pos.z = trunk.z / trunk.w * o.pos.w;
  o.meadow = 0;
  if (!PLAIN && d.a.y > 0.5) o.meadow = meadowBelow(foot);
  if (plant.shown < 0.03 || jointHides(foot.xz, false)) o.pos = nowhere;
  return o;
}

float3 leafColour(Species s, float3 c, float3 meadow, float t, float height) {
  float light = dot(c, float3(0.3, 0.6, 0.1));
  if (s.lo.w < 0.5 || s.lo.w > 3.5) {
    c = lerp(c, light.xxx, f.e.tree.x) * s.tint.rgb * lerp(f.e.cool.rgb, f.e.warm.rgb, t);
    if (s.lo.w < 0.5) c *= f.e.tree.y + (f.e.tree.z - f.e.tree.y) * smoothstep(0.05, 0.85, height);
    return c;
  }
  // Grass has the meadow's colour, and the picture's blades.
  if (PLAIN) meadow = lerp(s.lo.rgb, s.hi.rgb, t);
  if (s.lo.w < 2.5) {
    // But for what blooms: no blade is as red, blue or white.
    float bloom = smoothstep(0.02, 0.10, max(c.r, c.b) - c.g * 0.85) + smoothstep(0.35, 0.5, c.b);
    float3 blades = lerp(c, meadow * (0.22 + light / 0.084), s.hi.w) * (0.66 + 0.74 * height);
    return lerp(blades, (1.3 - 0.7 * afterSunset()) * c, saturate(bloom));
  }
  return lerp(light.xxx, c, 0.75) * s.tint.rgb;
}

// least: how much a plant must cover of a pixel to be seen there.
float4 plantColour(PlantOut i, float least) {
  float4 px = tSheet.Sample(sClamp, i.uv);
  float alpha = saturate((px.a - 0.38) / max(fwidth(px.a), 1e-4) + 0.5);
  if (alpha < least) discard;
  float3 c = px.rgb / max(px.a, 0.05);
  c = leafColour(speciesAt(i.look.x), c * c, i.meadow, i.look.y / 255.0, i.corner.y);
  float through = max(0, dot(normalize(i.world - f.camPos.xyz), f.sunDir.xyz));
  float back = through * through * through * f.e.sun.w * smoothstep(0.2, 0.7, i.corner.y + 0.5 * abs(i.corner.x));
  // What is low is lit as the ground it grows on, or every tuft had a dark side. In the evening eyes see into woods,
  // which are dark from below, and by night they stand dark before the sky.
  float mode = tSpecies.Load(int(i.look.x) * 4 + 2).w;
  float3 n = normalize(i.normal), rim = 0;
  if (mode > 3.5) n = normalize(0.6 * n + float3(0, 0.8, 0));
  if (mode > 0.5 && mode < 3.5) {
    n = normalize(0.3 * n + float3(0, 1, 0));
    c *= eveningBelowCrowns(i.world.xz);
  } else {
    float evening = afterSunset();
    float4 blurred = px;
    if (evening > 0 || (!PLAIN && f.n.on.y > 0)) blurred = lerp(px, tSheet.SampleBias(sClamp, i.uv, 3), untilPlainNight());
    float3 around = blurred.rgb / max(blurred.a, 0.05);
    c = alikeWithoutSun(c, around * around, 0.10);
    // Too little light is left to have a dark side.
    n = normalize(lerp(n, float3(0, 1, 0), 0.6 * evening));
    c *= lerp(1, (0.30 + 0.28 * i.corner.y) * float3(0.84, 1.04, 0.92), evening) * lerp(1, (0.85 - 0.05 * i.corner.y) * lerp(0.7, 1.4, i.look.y / 255.0), f.n.on.y);
    if (evening > 0) rim = 0.6 * luminance(c) * eveningRim(i.world, normalize(i.normal), blurred.a);
    rim += lampOnLeaves(c, i.world);
  }
  c = envLit(c, n, i.world, i.shade, envSunlit(i.world), back) + rim;
  return float4(finish(c, i.world, i.pos.xy), alpha);
}

float4 env_plant_f(PlantOut i) : SV_Target { return plantColour(i, 0.02); }

// With one sample a pixel is covered or not.
float4 env_plant_one_f(PlantOut i) : SV_Target { return plantColour(i, 0.5); }

struct PlantShadow {
  float4 pos : SV_Position;
  float2 uv : TEXCOORD;
};

PlantShadow sh_env_plant_v(uint id : SV_VertexID) {
  PlantShadow o;
  int number = int(id / 6);
  Plant plant = envPlant(id % 6, tPlaces.Load(number), tLooks.Load(number).x);
  o.pos = mul(f.shadowVP, float4(plant.world, 1));
  o.uv = plant.uv;
  return o;
}

void sh_env_plant_f(PlantShadow i) {
  if (tSheet.Sample(sClamp, i.uv).a < 0.42) discard;
}

// --- walls and houses ---

struct MasonryIn {
  float3 pos : POSITION;
  float3 normal : NORMAL;
  float4 colour : COLOR;  // w * 255: 1 dry stone, 2 house wall, 3 plain
  float2 loc : TEXCOORD;  // metres on the wall's face
};

struct MasonryOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 normal : NORMAL;
  float3 colour : COLOR;
  float2 loc : TEXCOORD;
  nointerpolation float kind : KIND;
};

MasonryOut env_mesh_v(MasonryIn i) {
  MasonryOut o;
  o.world = i.pos - f.origin.xyz;
  o.pos = toClip(o.world);
  o.normal = i.normal;
  o.colour = i.colour.rgb * i.colour.rgb;
  o.loc = i.loc;
  o.kind = round(i.colour.a * 255);
  return o;
}

// Stones as they were found, laid in rows without mortar. loc: metres on the wall's face, which repeat every 4 m.
float3 dryStone(float3 c, float2 loc, float2 xz, float hgt, float face) {
  float rough = eN(4.1 * (xz + hgt)) - 0.5, grain = eN(17 * (xz + 1.7 * hgt));
  float2 q = loc * float2(3, 7.1) + rough * float2(0.22, 0.34) + 0.12 * grain;
  float row = floor(q.y);
  // Some rows have long stones.
  q.x = q.x * (eH(float2(row, 3)) < 0.4 ? 0.6 : 1) + 0.5 * row;
  float2 cell = floor(q), g = q - cell;
  float joint = smoothstep(0.02, 0.16, min(min(g.x, 1 - g.x), min(g.y, 1 - g.y)));
  float tone = 0.55 + 0.60 * eH(cell + 5), lichen = smoothstep(0.56, 0.72, eN(1.9 * (xz.yx + hgt)) + 0.25 * (grain - 0.5));
  c *= tone * (0.55 + 0.5 * face + 0.3 * grain) * lerp(0.36, 1, joint) * (0.85 + 0.3 * g.y);
  return lerp(c, c * float3(1.10, 1.12, 0.80), 0.6 * lichen);
}

float3 withWindows(float3 c, float2 loc, float2 xz) {
  float2 at = loc / float2(2.7, 2.8), g = frac(at);
  if (eH(floor(at) + floor(xz / 40)) < 0.22) return c;
  if (g.x >= 0.32 && g.x <= 0.68) return g.y >= 0.30 && g.y <= 0.78 ? float3(0.055, 0.065, 0.08) : c;
  bool shutter = g.x >= 0.19 && g.x <= 0.81 && g.y >= 0.28 && g.y <= 0.80;
  return shutter ? lerp(c, float3(0.28, 0.15, 0.085), 0.85) : c;
}

float4 env_mesh_f(MasonryOut i, bool front : SV_IsFrontFace) : SV_Target {
  float3 n = normalize(front ? i.normal : -i.normal), c = i.colour;
  float hgt = i.world.y + f.origin.y;
  float face = tRock.Sample(sRepeat, i.world.xz * 0.5 + hgt).r;
  if (i.kind < 1.5) {
    c = dryStone(c, i.loc, i.world.xz, hgt, face);
  } else {
    c *= 0.84 + 0.3 * eN(i.world.xz * 0.7 + hgt);
    if (i.kind < 2.5) c = withWindows(c, i.loc, i.world.xz);
  }
  c = envLit(c, n, i.world, i.world, envSunlit(i.world), 0);
  return float4(finish(c, i.world, i.pos.xy), 1);
}
