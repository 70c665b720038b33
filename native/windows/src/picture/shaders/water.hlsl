// Lakes, streams, falling sheets and the mist at their foot. The surface mirrors the picture that was drawn before it,
// and one sees its bed in the same. Where there is none (d.e.x is 0) or where that ends, it mirrors a sky and dark
// slopes that are made up from the frame's light.
// d.a: shallow colour, extinction in metres. d.b: deep colour, how much of the bed shows. d.tint: foam colour,
// roughness. d.c: strength of the ripples, light scattered towards the viewer.

Texture2D<float4> tRipples : register(t0);
Texture2D<float4> tFoam : register(t1);
Texture2D<float4> tDrawn : register(t2);  // as it is shown, without water

struct WaterIn {
  float3 pos : POSITION;
  float3 normal : NORMAL;
  float2 uv : TEXCOORD;    // metres
  float2 flow : FLOW;      // metres a second
  float4 water : WATER;    // depth, metres from the shore, white water, kind
};

struct WaterOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 normal : NORMAL;
  float2 uv : TEXCOORD;
  float2 flow : FLOW;
  float4 water : WATER;
};

WaterOut water_v(WaterIn i) {
  WaterOut o;
  o.world = i.pos - f.origin.xyz;
  // Far terrain is coarse and rounds a valley's floor a few metres over its lake. Nearer along the same ray the water
  // wins, while a bank before it still hides it.
  if (i.water.w < 1.5) {
    float3 toEye = f.camPos.xyz - o.world;
    float dist = length(toEye);
    o.world += toEye / max(dist, 0.001) * clamp(0.015 * dist, 0.02, 6);
  }
  o.pos = toClip(o.world);
  o.normal = i.normal;
  o.uv = i.uv;
  o.flow = i.flow;
  o.water = i.water;
  return o;
}

// A place on the surface with the size of a pixel there, taken before any branch.
struct Spot {
  float2 uv, dx, dy;
};

float foamAt(Spot s, float2 scale, float2 offset) {
  return tFoam.SampleGrad(sRepeat, s.uv * scale + offset, s.dx * scale, s.dy * scale).r;
}

float2 rippleAt(Spot s, float2 scale, float2 offset) {
  return tRipples.SampleGrad(sRepeat, s.uv * scale + offset, s.dx * scale, s.dy * scale).xy * 2 - 1;
}

// What drifts would be torn apart sooner or later. So two copies take turns: each starts anew while the other is seen.
struct Drift {
  float2 first, second;  // metres drifted
  float weight;          // of the second
};

Drift driftOf(float2 flow, float period) {
  float turn = f.camPos.w / period, p = frac(turn);
  Drift o;
  o.first = flow * p * period;
  o.second = flow * frac(turn + 0.5) * period;
  o.weight = abs(1 - 2 * p);
  return o;
}

float2 driftingRipples(Spot s, float2 flow, float period) {
  const float scale = 1.0 / 7;
  Drift o = driftOf(flow, period);
  return lerp(rippleAt(s, scale, -o.first * scale), rippleAt(s, scale, 0.5 - o.second * scale), o.weight);
}

float driftingFoam(Spot s, float2 flow, float period) {
  const float wide = 1.0 / 3.5, fine = 2.37 * wide;
  Drift o = driftOf(flow, period);
  float a = 0.6 * foamAt(s, wide, -o.first * wide) + 0.4 * foamAt(s, fine, 0.21 - o.first * fine);
  float b = 0.6 * foamAt(s, wide, 0.37 - o.second * wide) + 0.4 * foamAt(s, fine, 0.73 - o.second * fine);
  float broken = 0.5 + 0.5 * rippleAt(s, 1.0 / 19, -0.3 * o.first / 19).x;
  return lerp(a, b, o.weight) * (0.45 + 0.75 * smoothstep(0.35, 0.75, broken));
}

// What the light finds at a point of the surface.
struct Surface {
  float3 n, base;
  float alpha, foam;
  float rim;  // 0 where water ends on its bank, at whatever angle one looks
};

Surface sheetAt(WaterOut i, Spot s) {
  const float2 k = float2(0.35, 0.12);
  float fallen = f.camPos.w * i.flow.y, white = i.water.z;
  float streak = saturate(0.65 * foamAt(s, k, float2(0, -0.12 * fallen)) +
                          0.65 * foamAt(s, k * float2(1.7, 0.6), float2(0.31, -0.19 * fallen)));
  Surface o;
  o.n = normalize(i.normal + 0.6 * float3(rippleAt(s, 2 * k, float2(0, -0.15 * fallen)), 0));
  o.base = lerp(d.a.rgb, d.b.rgb, 0.6);
  o.foam = saturate(white * smoothstep(0.3, 0.9, streak) * (0.35 + 0.65 * i.uv.y / max(i.uv.y + 2, 1)));
  o.rim = 1;
  o.alpha = (0.28 + 0.5 * o.foam) * smoothstep(0, 1.6, i.water.y) * smoothstep(0, 0.6, i.uv.y);
  return o;
}

Surface openWaterAt(WaterOut i, Spot s) {
  bool lake = i.water.w < 0.5;
  float depth = max(i.water.x, 0), shore = i.water.y, white = i.water.z, t = f.camPos.w;
  float2 slope = driftingRipples(s, i.flow, lake ? 6 : 1.6) + 0.6 * rippleAt(s, 1.0 / 31, t * float2(0.004, 0.0027));
  slope *= d.c.x * (lake ? 1 : 1 + white);
  Surface o;
  o.n = normalize(float3(slope.x, 1, slope.y));

  float k = 1 - exp(-depth / d.a.w);
  o.base = lerp(d.a.rgb, d.b.rgb, k);
  o.alpha = lerp(1 - d.b.w, 1, k);

  float threads = driftingFoam(s, i.flow, lake ? 6 : 1.2);
  float lap = 0.5 + 0.5 * sin(0.7 * t + 0.21 * (i.uv.x + i.uv.y));
  float band = 1 - smoothstep(0, lake ? 0.9 + 0.6 * lap : 0.6, shore);
  o.foam = saturate(0.8 * band * smoothstep(0.35, 0.85, threads) +
                    white * smoothstep(0.75 - 0.75 * white, 0.95 - 0.25 * white, threads));
  o.alpha *= smoothstep(-1.2, 0, shore + 1);
  o.rim = smoothstep(0, 0.09, i.water.x);
  return o;
}

float4 mistAt(WaterOut i, Spot s, float3 light) {
  float t = f.camPos.w;
  float body = 1 - smoothstep(0.15, 0.5, length((i.uv - 0.5) * float2(1, 0.8)));
  float n = 0.6 * foamAt(s, 0.7, float2(0, -0.12 * t)) + 0.4 * foamAt(s, 1.3, float2(0.05, -0.2) * t);
  float alpha = body * (0.25 + 0.45 * n) * (1 - smoothstep(0.55, 1, i.uv.y)) * 0.55;
  return float4(finish(d.tint.rgb * light, i.world, i.pos.xy), saturate(alpha));
}

// The sky, and dark slopes where the surface looks towards the shore. Waves that lean towards the viewer are those he
// sees: they mirror a higher and bluer sky than a still surface would.
float3 mirrored(float3 r) {
  float up = 0.16 + 0.84 * max(r.y, 0);
  float3 sky = PAINTED ? lerp(envAir(r), f.e.zen.rgb, 1 - exp(-3.4 * up)) : skyColour(normalize(float3(r.x, up, r.z)));
  sky += PLAIN ? 0.04 * auroraShare(r, 2 * r.y) * auroraColour(0.2) : 0.25 * auroraAt(r);
  float3 slopes = f.fog.rgb * 0.24 + float3(0.012, 0.022, 0.014) * presentLight();
  return lerp(slopes, sky, smoothstep(-0.14, 0.22, r.y));
}

// A lake lies still here and is ruffled there, in long bands across the wind.
float ruffledAt(float2 xz) {
  float2 along = float2(0.94 * xz.x + 0.34 * xz.y, 0.94 * xz.y - 0.34 * xz.x) + 0.4 * f.camPos.w;
  return smoothstep(0.40, 0.68, 0.65 * eN(along * float2(0.004, 0.019)) + 0.35 * eN(along * float2(0.013, 0.061) + 7));
}

// Where something that r hits is in the picture. No shore's distance is known; that of most is near enough.
float2 pictureOf(float3 world, float3 r) {
  float4 clip = toClip(world + 600 * r);
  return float2(0.5, -0.5) * clip.xy / max(clip.w, 0.01) + 0.5;
}

// The picture that a surface mirrors: waves draw it out towards the viewer.
// high: the share of small waves, too steep for the picture: they mirror the sky far above it.
float3 mirroredPicture(float3 world, float3 r, float spread, float high, float2 pixel) {
  r.y = max(r.y, 0.004);
  float3 made = gradeOnly(mirrored(normalize(r + float3(0, 2 * high, 0))), pixel), c = 0;
  const int looks = 8;
  for (int k = 0; k < looks; k++) {
    float wave = k / (looks - 1.0);
    float2 at = pictureOf(world, normalize(r + float3(0, spread * wave * wave * wave, 0)));
    // What stands beside the picture looks much like what is in it.
    at.x = 1 - abs(1 - abs(at.x));
    c += lerp(made, tDrawn.SampleLevel(sClamp, saturate(at), 0).rgb, saturate(12 * at.y)) / looks;
  }
  return lerp(c, made, high);
}

// Water over its bed, all in the colours of the picture.
float4 overPicture(WaterOut i, Surface o, float3 v, float3 body, float3 foam, float3 bright) {
  bool lake = i.water.w < 0.5;
  float dist = distance(i.world, f.camPos.xyz), depth = max(i.water.x, 0);
  // Without a high sun little shines out of the water: what it mirrors is all that one sees. The wind sleeps too.
  float sunless = max(0.5 * lowSun(), max(afterSunset(), f.n.on.y));
  float ruffled = (lake ? ruffledAt(i.uv) : 0.5) * (1 - 0.6 * sunless);
  float3 n = normalize(float3(o.n.x, lerp(3.5, 1.2, ruffled) * (1 + 0.8 * sunless), o.n.z));
  float3 r = reflect(-v, n);
  float fresnel = 0.02 + 0.98 * pow(1 - saturate(dot(n, v)), lerp(5, 6.5, ruffled) * (1 - 0.65 * sunless));
  fresnel *= lerp(0.35, 1, smoothstep(0, 0.9, depth));  // small waves break the mirror where one can wade
  r = normalize(r * float3(1, 1 + 1.2 * sunless, 1));  // waves lean towards the eye: a shore's mirror is shorter than it
  // By night lights are drawn out into long streaks.
  float spread = lerp(0.008, 0.09, ruffled) * smoothstep(2, 90, dist) + 0.25 * f.n.on.y;
  float3 picture = mirroredPicture(i.world, r, spread, lake ? lerp(0.15, 0.45, ruffled) * (1 - sunless) : 0, i.pos.xy);
  // Before the evening's sky a shore's mirror is darker than the shore, over which the air glows.
  picture *= lerp(1, lerp(0.65, 1, smoothstep(0.12, 0.30, luminance(picture))), afterSunset());

  // Its bed is bent by the waves; red is the first to go with depth.
  float2 own = i.pos.xy / f.misc.zw + o.n.xz * 0.05 * saturate(depth) * saturate(8 / dist);
  float way = depth * (1 + 1 / sqrt(1 - 0.56 * (1 - v.y * v.y)));  // light goes down steeper than one looks
  float3 through = exp(-way * float3(1.5, 0.55, 0.62) / d.a.w * 2);
  float3 bed = tDrawn.SampleLevel(sClamp, own, 0).rgb * lerp(1, 0.6, saturate(12 * depth));  // wet
  float3 c = lerp(finish(body * 0.55, i.world, i.pos.xy), bed, through * d.b.w);
  c = lerp(c, picture, fresnel) + bright;
  // Far off the foam along a shore would be a row of dots.
  float white = o.foam * (lake ? smoothstep(160, 50, dist) : 1);
  return float4(lerp(c, finish(foam, i.world, i.pos.xy), white), o.rim);
}

float4 water_f(WaterOut i) : SV_Target {
  Spot s;
  s.uv = i.uv;
  s.dx = ddx(i.uv);
  s.dy = ddy(i.uv);
  float3 sun = f.sunColor.rgb * M_PI_F * 0.45;
  float high = max(f.sunDir.y, 0);
  float3 light = sun * high + f.hemiSky.rgb * M_PI_F * 0.55;
  if (i.water.w > 2.5) return mistAt(i, s, light);

  bool sheet = i.water.w > 1.5;
  Surface o;
  if (sheet) o = sheetAt(i, s);
  else o = openWaterAt(i, s);

  float3 v = normalize(f.camPos.xyz - i.world);
  float3 r = reflect(-v, o.n);
  float fresnel = 0.02 + 0.98 * pow(1 - saturate(abs(dot(o.n, v))), 5);
  float shininess = 2 / max(d.tint.w * d.tint.w, 0.0001);
  float glint = pow(max(dot(r, f.sunDir.xyz), 0), shininess) * (shininess + 2) / 8;
  float3 body = o.base * light * (1 + d.c.y * pow(max(dot(-v, f.sunDir.xyz), 0), 4));
  if (!PLAIN && !sheet && d.e.x > 0.5) {
    float4 seen = overPicture(i, o, v, body, (0.6 + 0.3 * i.water.z) * d.tint.rgb * light, sun * glint * high * (1 - o.foam));
    if (jointHides(i.world.xz, true)) seen.a = 0;
    return seen;
  }
  float3 c = lerp(body, mirrored(r), fresnel * (sheet ? 0.4 : 1)) + sun * glint * high * (1 - o.foam);
  c = lerp(c, d.tint.rgb * light, o.foam);
  float alpha = saturate(max(lerp(o.alpha, 1, sheet ? 0 : fresnel), o.foam)) * o.rim;
  if (jointHides(i.world.xz, true)) alpha = 0;  // the other stage has its own there
  return float4(finish(c, i.world, i.pos.xy), alpha);
}
