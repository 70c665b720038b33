// The land studio's view of a tile. Colours leave as the screen shows them: the target encodes nothing.
// d.a: the land's base, how much it is stretched, the floor's height, 1 with contour lines. d.b: the floor's colour.
// d.c: towards the sun, light in the shade.

Texture2D<float4> tTree : register(t0);

static const float3 gridTint = float3(0.10, 0.14, 0.11);

struct LandIn {
  float3 pos : POSITION;
  float3 normal : NORMAL;
  float4 colour : COLOR;
};

struct LandOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 normal : NORMAL;
  float4 colour : COLOR;
};

float4 shown(float3 linearColour) { return float4(pow(saturate(linearColour), 1 / 2.2), 1); }

LandOut land_v(LandIn i) {
  LandOut o;
  o.pos = toClip(i.pos);
  o.world = i.pos;
  o.normal = i.normal;
  o.colour = i.colour;
  return o;
}

// A line some pixels wide at each whole number. width: of a pixel, in the same unit.
float lineAt(float value, float width, float pixels) {
  float away = abs(frac(value - 0.5) - 0.5) / max(width, 1e-6);
  return saturate(pixels / 2 + 0.5 - away);
}

// Contour lines fade before they would run into each other.
float contour(float height, float step) {
  float at = height / step, width = fwidth(at);
  return lineAt(at, width, 1.2) * saturate((0.3 - width) / 0.15);
}

float4 land_f(LandOut i) : SV_Target {
  float lit = saturate(dot(normalize(i.normal), d.c.xyz));
  float3 colour = i.colour.rgb * (d.c.w + (1 - d.c.w) * lit * 1.25);
  float height = d.a.x + (i.world.y - d.a.x) / d.a.y;
  float lines = 1 - max(0.22 * contour(height, 20), 0.38 * contour(height, 100));
  if (d.a.w > 0.5 && i.colour.a > 0.99) colour *= lines;
  return shown(colour);
}

// A little nearer along the line of sight: what lies on the land is not hidden by each of its waves.
LandOut mark_v(LandIn i) {
  LandOut o = land_v(i);
  o.pos = toClip(lerp(i.pos, f.camPos.xyz, 0.02));
  return o;
}

float4 mark_f(LandOut i) : SV_Target { return shown(i.colour.rgb); }

// --- trees: pictures that stand on their foot and turn to the eye ---

struct TreeIn {
  float4 posScale : IPOS;  // a negative scale mirrors the picture
  float4 card : ICARD;     // width, height, where the foot is, tint
};

struct TreeOut {
  float4 pos : SV_Position;
  float2 uv : TEXCOORD;
  float3 normal : NORMAL;
  float tint : TINT;
};

TreeOut tree_v(TreeIn i, uint id : SV_VertexID) {
  TreeOut o;
  float2 at = float2(id & 1, id >> 1);  // to the right and up
  float3 across = float3(f.camRight.x, 0, f.camRight.z);
  across = dot(across, across) > 1e-6 ? normalize(across) : float3(1, 0, 0);
  float size = abs(i.posScale.w);
  bool mirrored = i.posScale.w < 0;
  float foot = mirrored ? 1 - i.card.z : i.card.z;
  float3 world = i.posScale.xyz + across * (at.x - foot) * i.card.x * size + float3(0, at.y * i.card.y * size, 0);
  float3 toEye = f.camPos.xyz - i.posScale.xyz;
  toEye = normalize(float3(toEye.x, 0, toEye.z) + float3(1e-5, 0, 0));
  o.pos = toClip(world);
  o.uv = float2(mirrored ? 1 - at.x : at.x, 1 - at.y);
  // As if the crown were round.
  o.normal = normalize(0.8 * toEye + 0.5 * (2 * at.x - 1) * across + float3(0, 0.9 * at.y - 0.25, 0));
  o.tint = i.card.w;
  return o;
}

float4 tree_f(TreeOut i) : SV_Target {
  float4 texel = tTree.Sample(sClamp, i.uv);
  clip(texel.a - 0.5);
  float lit = 0.5 + 0.5 * dot(normalize(i.normal), d.c.xyz);  // leaves let light through
  return shown(unpremultiply(texel) * i.tint * (d.c.w + 0.15 + (1 - d.c.w) * lit));
}

// --- the studio's floor ---

struct FloorOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
};

FloorOut floor_v(uint id : SV_VertexID) {
  FloorOut o;
  float2 side = float2(id & 1, id >> 1) * 2 - 1;
  o.world = float3(5000 + side.x * 60000, d.a.z, -5000 + side.y * 60000);
  o.pos = toClip(o.world);
  return o;
}

float4 floor_f(FloorOut i) : SV_Target {
  float2 metres = i.world.xz, pixel = fwidth(metres);
  float2 small = float2(lineAt(metres.x / 200, pixel.x / 200, 1), lineAt(metres.y / 200, pixel.y / 200, 1));
  float2 large = float2(lineAt(metres.x / 1000, pixel.x / 1000, 1), lineAt(metres.y / 1000, pixel.y / 1000, 1));
  // Where many lines share a pixel they would shimmer.
  float2 seen = saturate(2 - pixel / 100), seenFar = saturate(2 - pixel / 500);
  float grid = max(0.45 * max(small.x * seen.x, small.y * seen.y), max(large.x * seenFar.x, large.y * seenFar.y));
  grid *= saturate(1 - distance(i.world, f.camPos.xyz) / 45000);
  return float4(d.b.rgb + gridTint * grid, 1);
}
