// The land studio's view of a tile. Colours leave as the screen shows them: the target encodes nothing.
// d.a: the land's base, how much it is stretched, the floor's height, 1 with contour lines. d.b.a: steps of closeGround
// and of clouds. d.tint: 1 where woods are shown, corners of a crown. d.c: towards the sun, light in the shade. d.e: the
// middle of the trees that are drawn one by one, and how far they reach; 1 close to the land, 0 from where all is seen.

Texture2D<float4> tTree : register(t0);
Texture2D<float4> tLight : register(t1);  // pv::tile::landLight

static const float tileSize = 10000;  // metres

struct LandIn {
  float3 pos : POSITION;
  float3 normal : NORMAL;
  float4 colour : COLOR;  // alpha: 1 on open land, a little less the thicker a wood stands
};

struct LandOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float3 normal : NORMAL;
  float4 colour : COLOR;
};

// --- around the land: from far a model on a table below a lamp, and daylight for those who stand in it ---

static const float3 room = float3(0.051, 0.063, 0.082), horizon = float3(0.84, 0.89, 0.92);
static const float3 plain = float3(0.66, 0.75, 0.78);  // of the country around, far away

float daylight() { return smoothstep(0, 0.5, d.e.w); }

float3 skyAt(float up) {
  return lerp(room, lerp(horizon, float3(0.42, 0.61, 0.78), 1 - exp(-2.6 * up)), daylight());
}

// clear: metres that one sees through it. The haze lies low: who looks from high above sees little of it. share: none
// lies on a model.
float4 inAir(float3 colour, float3 world, float clear, float share) {
  float dist = distance(world, f.camPos.xyz), high = max(f.camPos.y - d.a.z, 1) / 1200;
  float far = dist / 36000, haze = 1 - exp(-dist / clear * (1 - exp(-high)) / high - 2 * far * far * far);
  return float4(lerp(colour, skyAt(0), haze * share), 1);
}

float3 shown(float3 linearColour) { return pow(saturate(linearColour), 1 / 2.2); }

// --- what makes land of it; from numbers alone, as the studio has no pictures of ground ---

// Three numbers from 0 to 1 that belong to a cell.
float3 ofCell(float2 cell) {
  float3 p = frac(cell.xyx * float3(0.1031, 0.1030, 0.0973));
  p += dot(p, p.yxz + 33.33);
  return frac((p.xxy + p.yzz) * p.zyx);
}

// Smooth noise 0 to 1 with cells of so many metres; 0.5 where a pixel is wider than a cell.
float patches(float2 metres, float cell, float pixel) {
  float2 p = metres / cell, i = floor(p), w = p - i;
  w = w * w * (3 - 2 * w);
  float value = lerp(lerp(ofCell(i).x, ofCell(i + float2(1, 0)).x, w.x),
                     lerp(ofCell(i + float2(0, 1)).x, ofCell(i + 1).x, w.x), w.y);
  return lerp(0.5, value, saturate(2 - 2.5 * pixel / cell));
}

// A wood from above: crowns of many sizes close together. Bends the normal; answers how light it is.
float crowns(float2 metres, inout float3 n, float share) {
  const float size = 11;
  float2 p = metres / size, first = floor(p) - 1, aside = 0;
  float nearest = 9, own = 0;
  int cells = share > 0 ? 9 : 0;  // a loop ends early on a device that goes both ways at each branch
  for (int k = 0; k < cells; k++) {
    float2 cell = first + float2(k % 3, k / 3);
    float3 crown = ofCell(cell);
    float2 away = p - cell - crown.xy;
    float low = dot(away, away) * (0.8 + 1.2 * crown.z);
    if (low < nearest) nearest = low, aside = away, own = crown.z;
  }
  n = normalize(n + float3(aside.x, 0, aside.y) * 1.1 * share);
  return lerp(1, (1.22 - 0.85 * saturate(nearest * 1.6)) * (0.78 + 0.44 * own), share);
}

// Trees are pictures that stand upright: who looks down on them sees the land's crowns instead.
// All at once, or one picture would show both.
float treesSeen() { return saturate((0.92 + f.camFwd.y) / 0.06); }

// The ground close by: x: where dry leaves lie, y: tufts and blades, around 1. As many steps as d.b.a says, in a
// loop, as a device that goes both ways at each branch would pay for all.
float2 closeGround(float2 metres, float pixel) {
  float2 ground = float2(0.5, 1.1);
  float cell = 26;
  for (int k = 0; k < int(d.b.a); k++) {
    float value = patches(metres + 31, cell, pixel);
    ground = k == 0 ? float2(value, ground.y) : ground + float2(0, 0.6 * value - 0.3);
    cell = k == 0 ? 3.3 : 1.2;
  }
  return ground;
}

// What grows between trees: grass in the sun, and dry leaves.
float3 undergrowth(float dry, float fine) {
  float leaves = smoothstep(0.35, 0.8, dry * 0.7 + fine * 0.3);
  return lerp(float3(0.125, 0.190, 0.042), float3(0.225, 0.260, 0.080), leaves) * (0.8 + 0.4 * fine);
}

// Ground seen from afar: tussocks with a side in the sun and one in the shade, soil where slopes are dry, and level
// meadows as fields, each mown on another day. dry and steep: 0 to 1.
float3 farGround(float3 colour, float2 metres, float dry, float steep, float pixel) {
  float2 toSun = normalize(d.c.xz);
  float rough = 0, cell = 150;
  for (int k = 0; k < 2; k++) {
    rough += patches(metres, cell, pixel) - patches(metres + toSun * cell * 0.3, cell, pixel);
    cell = 55;
  }
  float2 along = float2(0.92 * metres.x + 0.39 * metres.y, 0.92 * metres.y - 0.39 * metres.x);
  float row = floor(along.y / 230);
  float3 field = ofCell(float2(floor(along.x / 390 + 0.37 * row), row) + 3);
  float3 mown = lerp(float3(0.80, 1.02, 0.72), float3(1.50, 1.22, 0.95), field.x) * (0.86 + 0.28 * field.y);
  colour *= lerp(1, mown, d.tint.x * (1 - saturate(2.5 * steep)));
  colour = lerp(colour, float3(0.235, 0.205, 0.115), 0.8 * steep * smoothstep(0.45, 0.85, dry + 1.2 * rough));
  return colour * (1 + 0.75 * rough);
}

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
float contour(float height, float step, float pixels) {
  float at = height / step, width = fwidth(at);
  return lineAt(at, width, pixels) * saturate((0.3 - width) / 0.15);
}

// Where the tile ends one sees its layers.
float3 cutEarth(float3 world) {
  float along = world.x + world.z, bent = world.y + 16 * sin(along * 0.0011) + 5 * sin(along * 0.0043);
  float layer = 0.5 + 0.32 * sin(bent * 0.047) + 0.18 * sin(bent * 0.13);
  return lerp(float3(0.050, 0.036, 0.026), float3(0.22, 0.165, 0.115), layer);
}

float2 onTile(float2 metres) { return float2(metres.x, -metres.y) / tileSize; }

// Sun and sky on the land, 1 on a level place. light: of the large forms, as tLight has it; n: the ground close by.
float3 landLit(float3 light, float3 n) {
  // From far the light models the hills. Who stands among them would find half of them dark.
  light = lerp(light, float3(lerp(0.34, light.r, 0.35), lerp(1, light.g, 0.5), 0.62), d.e.w);
  float sun = pow(light.r * 3, 1.6 - 0.6 * d.e.w) * lerp(1, saturate(dot(n, d.c.xyz)) / d.c.y, 0.3) * light.g;
  float open = 0.62 + 0.76 * light.b;
  return d.c.w * open * float3(0.86, 1.00, 1.22) + (1 - d.c.w) * sun * float3(1.07, 1.00, 0.88);
}

float4 land_f(LandOut i) : SV_Target {
  float2 metres = i.world.xz;
  float pixel = pixelOf(metres);
  float3 n = float3(i.normal.x, sqrt(saturate(1 - dot(i.normal.xz, i.normal.xz))), i.normal.z), colour = i.colour.rgb;
  float steep = saturate((0.992 - n.y) / 0.05);

  // Lush and dry places, and tufts close by. Rills are green, and what stands out between them is bare.
  float4 light = tLight.Sample(sClamp, onTile(metres));
  float fine = patches(metres, 9, pixel), dry = patches(metres, 170, pixel);
  dry = saturate(0.5 + 0.7 * (dry - 0.5) + 0.9 * (light.a - 0.5) + 1.1 * (light.b - 0.5));
  colour *= (0.92 + 0.16 * fine) * lerp(float3(0.64, 0.85, 0.58), float3(1.42, 1.17, 1.27), dry);

  // Between trees that are drawn one by one there is shade and undergrowth.
  float wood = saturate((1 - i.colour.a) * 127.5);
  float among = wood * saturate((d.e.z - distance(metres, d.e.xy)) / 210) * treesSeen();
  float2 ground = closeGround(metres, pixel);
  colour = lerp(colour, 0.72 * undergrowth(ground.x, fine), among) * lerp(1, ground.y, d.e.w);
  colour *= crowns(metres, n, (wood - among) * saturate(2 - 0.22 * pixel));
  if (d.e.w < 1) colour = lerp(farGround(colour, metres, dry, steep, pixel), colour, d.e.w);
  colour *= 1 + max(wood - among, 0.35) * (patches(metres, 60, pixel) - 0.5);

  float2 inside = min(float2(metres.x, -metres.y), tileSize - float2(metres.x, -metres.y));
  if (min(inside.x, inside.y) < 0.02) {
    float3 side = inside.x < inside.y ? float3(metres.x - 0.5 * tileSize, 0, 0) : float3(0, 0, metres.y + 0.5 * tileSize);
    colour = cutEarth(i.world) * (0.8 + 0.8 * saturate(dot(normalize(side), d.c.xyz)));
  } else {
    colour *= landLit(light.rgb, n);
    // Each fifth line is a thick one. Between woods they would be pieces.
    float lines = max(0.34 * contour(i.normal.y, 20, 1.2), 0.55 * contour(i.normal.y, 100, 1.8));
    if (d.a.w > 0.5) colour *= 1 - lines * (1 - d.tint.x);
  }
  return inAir(shown(colour), i.world, 30000, daylight());
}

// A little nearer along the line of sight: what lies on the land is not hidden by each of its waves, and a far road not
// by the trees beside it, which would cut it to pieces.
LandOut mark_v(LandIn i) {
  float away = distance(i.pos, f.camPos.xyz);
  // What stands on a road's middle (its upper border knows its height) is as high as a line is wide.
  if (i.normal.z > 0.75) i.pos.y -= (i.normal.x - min(i.normal.x, 0.0017 * away)) * d.e.w;
  LandOut o = land_v(i);
  o.pos = toClip(lerp(i.pos, f.camPos.xyz, lerp(0.04, lerp(0.03, 0.15, saturate(away / 200 - 1.2)), d.e.w)));
  return o;
}

// Signs, not land: no air before them. The road's band knows by its normal how far a place is from its middle (0 to
// 1 at its border): it shows asphalt between pale edges, and the sign as a line on it.
float4 mark_f(LandOut i) : SV_Target {
  float3 sign = shown(i.colour.rgb);
  if (i.normal.y > 0.5) return float4(sign, 1);
  float3 asphalt = lerp(float3(0.25, 0.26, 0.28), float3(0.60, 0.60, 0.58), d.e.w);
  if (i.normal.z > 0.25)
    return float4(lerp(sign, asphalt, d.e.w * saturate(distance(i.world, f.camPos.xyz) / 500 - 1)), 1);
  float away = abs(i.normal.x), soft = max(fwidth(i.normal.x), 1e-4);
  float border = saturate((away - lerp(0.74, 0.86, d.e.w)) / soft + 0.5);
  border *= lerp(1, saturate(1.5 - 3 * soft), d.e.w);  // thinner than a pixel it would whiten all of the road
  float3 road = lerp(asphalt, float3(0.93, 0.93, 0.90), border);
  return float4(lerp(sign, road, saturate((away - lerp(0.38, 0.12, d.e.w)) / soft + 0.5)), 1);
}

// --- trees: pictures that stand on their foot and turn to the eye ---

struct TreeIn {
  float4 posScale : IPOS;  // a negative scale mirrors the picture
  float4 card : ICARD;     // width, height, where the foot is, tint; negative: a row of trees, for far woods
  float2 rise : IRISE;     // of the ground, for each metre along x and z
};

struct TreeOut {
  float4 pos : SV_Position;
  float2 uv : TEXCOORD;
  float3 world : WORLD;
  float3 normal : NORMAL;
  float3 tint : TINT;
  float2 root : ROOT;  // metres from the foot, aside and up
};

// Single trees give way to rows of them, not all at the same distance: no border is seen.
float standsAt(float2 foot, bool row, float own) {
  float2 eye = f.camPos.xz;
  float before = saturate(3 - 3.5 * distance(foot, eye) / distance(d.e.xy, eye));
  float far = distance(foot, d.e.xy) / max(d.e.z, 1) - lerp(lerp(0.62, 0.97, own), 1, before);
  return saturate((row ? far : -far) * 14);
}

// Seen from above, trees at the picture's sides would lean outwards: each stands above its foot instead.
float4 upright(float4 pos, float3 foot, float3 top) {
  float4 low = toClip(foot), high = low + mul(f.viewProj, float4(top, 0));
  if (min(low.w, high.w) > 1) pos.x += (low.x / low.w - high.x / high.w) * pos.w;
  return pos;
}

TreeOut tree_v(TreeIn i, uint id : SV_VertexID) {
  TreeOut o;
  float2 at = float2(id & 1, id >> 1);  // to the right and up
  float3 across = float3(f.camRight.x, 0, f.camRight.z);
  across = dot(across, across) > 1e-6 ? normalize(across) : float3(1, 0, 0);
  float3 own = ofCell(floor(i.posScale.xz));
  bool mirrored = i.posScale.w < 0, row = i.card.w < 0;
  float foot = mirrored ? 1 - i.card.z : i.card.z;
  float3 toEye = f.camPos.xyz - i.posScale.xyz;
  float size = abs(i.posScale.w) * treesSeen() * standsAt(i.posScale.xz, row, own.z);
  if (row) size *= saturate((0.5 - normalize(toEye).y) / 0.15);  // from above one would see between them
  // From high above a crown is as long as it is wide: the picture lies back a little.
  float steep = row ? 0 : normalize(toEye).y;
  toEye = normalize(float3(toEye.x, 0, toEye.z) + float3(1e-5, 0, 0));
  float3 top = (float3(0, 1, 0) + float3(across.z, 0, -across.x) * 0.75 * steep * steep) * at.y * i.card.y * size;
  o.root = float2(at.x - foot, at.y) * i.card.xy * size;
  float3 world = i.posScale.xyz + across * o.root.x + top;
  world.y += (1 - at.y) * o.root.x * dot(across.xz, i.rise);  // its lower side lies along the slope
  // A little nearer: the waves of the ground would cut it off in a straight line.
  o.pos = upright(toClip(row ? world : lerp(world, f.camPos.xyz, 0.012)), i.posScale.xyz, top);
  o.world = world;
  o.uv = float2(mirrored ? 1 - at.x : at.x, 1 - at.y);
  // As if the crown were round.
  o.normal = normalize(0.4 * toEye + 0.9 * (2 * at.x - 1) * across + float3(0, 1.3 * at.y - 0.3, 0));
  // No two trees are of one green, and little light reaches the foot.
  float kind = 0.5 * own.y + 0.25 + 0.25 * sin(0.023 * i.posScale.x + 2 * sin(0.017 * i.posScale.z));  // like by like
  o.tint = abs(i.card.w) * (0.85 + 0.6 * own.x) * lerp(float3(0.95, 0.96, 1.25), float3(1.75, 1.22, 1.05), kind);
  o.tint *= row ? 0.75 + 0.75 * at.y : 0.5 + 0.8 * at.y;
  o.tint *= landLit(tLight.SampleLevel(sClamp, onTile(i.posScale.xz), 0).rgb, d.c.xyz * 0.8);
  return o;
}

float4 tree_f(TreeOut i) : SV_Target {
  float4 texel = tTree.Sample(sClamp, i.uv);
  // Pictures end in a straight line: below, leaves and grass thin out unevenly, the more the farther from the trunk.
  float aside = abs(i.root.x), uneven = sin(4.1 * i.root.x + i.world.z) + sin(9.7 * i.root.x);
  float thin = min(0.07 * aside * aside, 1.6) + 0.35 * min(aside, 1) * (uneven + 1);
  clip(min(texel.a - 0.5, i.root.y - thin));
  float3 leaves = unpremultiply(texel);
  leaves = lerp(dot(leaves, 0.33), leaves, 0.82);
  float lit = 0.3 + 0.7 * dot(normalize(i.normal), d.c.xyz);  // leaves let light through
  return inAir(shown(leaves * i.tint * (0.42 + 1.4 * saturate(lit))), i.world, 30000, daylight());
}

// --- woods of the model: crowns, each for many trees, as builders of models set them ---

struct CrownOut {
  float4 pos : SV_Position;
  float2 at : TEXCOORD;  // from its middle, 1 at its border
  float3 green : TINT;
  float seed : SEED;
};

CrownOut crown_v(TreeIn i, uint id : SV_VertexID) {
  CrownOut o;
  float3 foot = i.posScale.xyz, own = ofCell(floor(foot.xz));
  // Like stands by like: firs, which are points unless one looks down on them, and broad trees, old and young.
  float like = i.card.x;
  bool fir = own.y < 0.85 * smoothstep(0.5, 0.66, like) + 0.07;
  float pointed = fir ? saturate((0.97 + f.camFwd.y) / 0.1) : 0;
  // Around the border, as a strip goes through its corners; the first is a fir's top.
  float corner = (id & 1 ? 1 : -1) * float((id + 1) / 2) * 6.2831853 / d.tint.y + (fir ? 1.5707963 : 6 * own.x);
  o.at = float2(cos(corner), sin(corner));
  float2 shape = lerp(o.at * (0.84 + 0.32 * frac(own.x * 7 + id * 0.618)) * (own.x > 0.7 ? float2(0.8, 1.3) : float2(1.1, 0.94)),
                      float2(0.95 * o.at.x * (1 - o.at.y) * 0.62, 1.45 * o.at.y + 0.3), pointed);
  float size = 40 * i.posScale.w * saturate(1 - 1.3 * d.e.w) * (fir ? 0.8 : 0.54 + 0.8 * own.z * own.z);
  float3 middle = foot + float3(0, 0.7 * size, 0);
  o.pos = toClip(middle + size * (f.camRight.xyz * shape.x + f.camUp.xyz * shape.y));
  o.green = fir ? float3(0.034, 0.088, 0.044)
                : lerp(float3(0.044, 0.122, 0.032), float3(0.150, 0.192, 0.040), 0.55 * own.x + 0.9 * saturate(0.65 - like));
  o.green *= (0.85 + 0.45 * own.z) * landLit(tLight.SampleLevel(sClamp, onTile(foot.xz), 0).rgb, d.c.xyz * 0.8);
  o.seed = 6.3 * own.x;
  return o;
}

float4 crown_f(CrownOut i) : SV_Target {
  float3 toEye = -f.camFwd.xyz;
  float3 n = f.camRight.xyz * i.at.x + f.camUp.xyz * i.at.y + toEye * sqrt(saturate(1 - dot(i.at, i.at)));
  float boughs = sin(5.3 * i.at.x + 2 * i.at.y + i.seed) * sin(6.1 * i.at.y - 1.5 * i.at.x + 2 * i.seed);
  float lit = 0.25 + 0.75 * dot(n, d.c.xyz) + 0.22 * boughs;
  return float4(shown(i.green * (0.34 + 1.9 * saturate(lit)) * (0.85 + 0.25 * i.at.y)), 1);
}

struct ShadeOut {
  float4 pos : SV_Position;
  float2 at : TEXCOORD;  // -1 to 1
  float dark : SHADE;
};

// A soft dark place from the tree's foot away from the sun.
ShadeOut shade_v(TreeIn i, uint id : SV_VertexID) {
  ShadeOut o;
  o.at = float2(id & 1, id >> 1) * 2 - 1;
  float3 foot = i.posScale.xyz;
  float size = abs(i.posScale.w), stands = treesSeen() * standsAt(foot.xz, false, ofCell(floor(foot.xz)).z);
  float2 away = -normalize(d.c.xz), beside = float2(away.y, -away.x);
  float wide = 0.6 * i.card.x * size, reach = max(0.55 * i.card.y * size, wide);
  float2 aside = away * (reach * (o.at.y + 0.45)) + beside * (wide * o.at.x);
  float3 world = foot + float3(aside.x, dot(aside, i.rise) + 0.8, aside.y);
  o.pos = toClip(lerp(world, f.camPos.xyz, 0.006));  // nearer than the waves of the ground
  o.dark = 0.26 * stands;
  return o;
}

float4 shade_f(ShadeOut i) : SV_Target {
  float open = saturate(1 - dot(i.at, i.at));
  return float4(0.02, 0.05, 0.03, i.dark * smoothstep(0, 0.8, open));
}

// --- the studio's floor, and what is seen beyond it ---

struct FloorOut {
  float4 pos : SV_Position;
  float3 world : WORLD;
  float sky : SKY;
};

// Ridges beyond the land, paler the farther, and high thin clouds.
float3 outlook(float3 way) {
  float3 sky = skyAt(max(way.y, 0));
  float2 high = way.xz / max(way.y + 0.08, 0.05);
  float cloud = 0, size = 1.1, part = 0.55;
  for (int k = 0; k < int(d.b.a); k++) {
    cloud += part * patches(float2(high.x * 0.55 + high.y * 0.2, high.y) + 7 * k, size, 0);
    size *= 0.42;
    part *= 0.52;
  }
  sky = lerp(sky, float3(0.97, 0.98, 0.99), 0.75 * smoothstep(0.46, 0.78, cloud) * saturate(way.y * 9));
  for (int ridge = 0; ridge < 3; ridge++) {
    float2 at = normalize(way.xz) + 3 * ridge;
    float top = 0.055 * patches(at, 0.42, 0) + 0.018 * patches(at, 0.11, 0) + 0.005 * patches(at, 0.03, 0) - 0.004 -
                0.014 * ridge;
    float3 colour = lerp(float3(0.66, 0.76, 0.83), float3(0.47, 0.59, 0.62), 0.5 * ridge);
    sky = lerp(sky, lerp(colour, plain, saturate(1 - 24 * way.y)), saturate((top - way.y) / 0.0012));
  }
  return sky;
}

FloorOut floor_v(uint id : SV_VertexID, uint part : SV_InstanceID) {
  FloorOut o;
  float2 side = float2(id & 1, id >> 1) * 2 - 1;
  o.sky = part == 0 ? 1 : 0;
  if (part == 0) {  // behind everything, from the picture's upper side down to where the floor ends
    float drop = f.camFwd.y + (f.camPos.y - d.a.z) / 50000;
    if (side.y < 0) side.y = clamp(-drop / (max(f.camUp.y, 0.01) * f.camRight.w), -1, 1);
    o.pos = float4(side, 0, 1);
    o.world = f.camPos.xyz + f.camFwd.xyz + f.camRight.xyz * side.x * f.camRight.w * f.camUp.w +
              f.camUp.xyz * side.y * f.camRight.w;
  } else {
    o.world = float3(5000 + side.x * 60000, d.a.z, -5000 + side.y * 60000);
    o.pos = toClip(o.world);
  }
  return o;
}

// The model's shadow: dark at its foot, and long and soft away from the sun.
float floorShade(float2 metres) {
  float2 at = metres - float2(0.5, -0.5) * tileSize, half = 0.5 * tileSize;
  float beside = length(max(abs(at) - half, 0)), cast = length(max(abs(at + 500 * sign(d.c.xz)) - half, 0));
  return 0.45 * exp(-beside / 260) + 0.35 * (1 - smoothstep(0, 1500, cast));
}

float4 floor_f(FloorOut i) : SV_Target {
  float2 metres = i.world.xz, pixel = fwidth(metres);
  float3 away = i.world - f.camPos.xyz;
  if (i.sky > 0.5) return float4(d.e.w > 0 ? lerp(room, outlook(normalize(away)), daylight()) : room, 1);
  float2 lines = float2(lineAt(metres.x / 1000, pixel.x / 1000, 1), lineAt(metres.y / 1000, pixel.y / 1000, 1));
  lines *= saturate(2 - pixel / 250);  // where many lines share a pixel they would shimmer
  float grid = max(lines.x, lines.y) * saturate(1 - length(away) / 30000);
  float lamp = exp(-dot(metres - float2(0.5, -0.5) * tileSize, metres - float2(0.5, -0.5) * tileSize) / 1.5e8);
  float3 table = lerp(room, float3(0.27, 0.32, 0.37), lamp) + float3(0.10, 0.14, 0.11) * 0.3 * grid * lamp;
  // By day it is the country around: woods and fields in the haze.
  float woods = smoothstep(0.42, 0.6, 0.6 * patches(metres, 2600, 0) + 0.4 * patches(metres, 800, pixel.x));
  float3 country = lerp(float3(0.55, 0.64, 0.50), float3(0.33, 0.45, 0.36), woods);
  country = lerp(country, plain, 1 - exp(-length(away) / 17000));
  return lerp(inAir(table * (1 - floorShade(metres)), i.world, 14000, 1), float4(country, 1), daylight());
}
