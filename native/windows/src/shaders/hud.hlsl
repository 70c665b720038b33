// What is drawn over the finished picture of the world.

Texture2D<float4> tScene : register(t1);
Texture2D<float> tGlyphs : register(t0);

struct ScreenOut {
  float4 pos : SV_Position;
  float2 uv : TEXCOORD;
};

ScreenOut blit_v(uint id : SV_VertexID) {
  ScreenOut o;
  o.uv = corner[id];
  o.pos = float4(o.uv.x * 2 - 1, 1 - o.uv.y * 2, 0, 1);
  return o;
}

// The back buffer does not encode by itself: the interface draws display colours into it.
float3 toDisplay(float3 c) {
  c = saturate(c);
  return lerp(1.055 * pow(c, 1 / 2.4) - 0.055, 12.92 * c, step(c, 0.0031308));
}

float4 blit_f(ScreenOut i) : SV_Target { return float4(toDisplay(tScene.Sample(sField, i.uv).rgb), 1); }

// d.a: the strip on the screen (left, top, right, bottom); d.b.xy: the used part of the glyphs' texture.
ScreenOut hud_v(uint id : SV_VertexID) {
  ScreenOut o;
  float2 c = corner[id];
  o.uv = c * d.b.xy;
  o.pos = float4(lerp(d.a.xy, d.a.zw, c), 0, 1);
  return o;
}

float4 hud_f(ScreenOut i) : SV_Target {
  float glyph = tGlyphs.Sample(sField, i.uv);
  return float4(glyph.xxx, lerp(0.45, 1, glyph));
}
