// The sky behind everything.

Texture2D<float4> tSky : register(t0);       // a photographed sky, the whole sphere
Texture2D<float4> tMilkyWay : register(t1);

struct SkyOut {
  float4 pos : SV_Position;
  float2 screen : TEXCOORD;  // -1 to 1, up
};

// One triangle that covers the picture, at the far end of the reversed depth.
SkyOut sky_v(uint id : SV_VertexID) {
  SkyOut o;
  o.screen = float2(id == 1 ? 3 : -1, id == 2 ? 3 : -1);
  o.pos = float4(o.screen, 0, 1);
  return o;
}

float3 skyDirection(float2 screen) {
  return normalize(f.camFwd.xyz + f.camRight.xyz * screen.x * f.camRight.w * f.camUp.w +
                   f.camUp.xyz * screen.y * f.camRight.w);
}

float3 gradientSky(float3 dir) {
  float s = max(dot(dir, f.sunDir.xyz), 0);
  float up = pow(saturate(dir.y), 0.45);
  float3 c = lerp(f.fog.rgb * 1.25, f.skyZenith.rgb, up);
  c = lerp(c, f.fog.rgb, smoothstep(0.02, -0.02, dir.y));
  return (c + f.atmSun.rgb * f.atmSun.w * (0.35 * pow(s, 8) + 6 * pow(s, 400))) * f.skyZenith.w;
}

// Fair-weather clouds on a plane overhead, thinner towards the horizon, drifting slowly. Lit from the sun's side.
float3 clouded(float3 c, float3 dir) {
  if (dir.y < 0.02) return c;
  float2 at = dir.xz / (dir.y + 0.12) * 1.15 + 0.0016 * f.camPos.w;
  float2 bend = 0.35 * float2(eN(at * 1.7 + 3), eN(at * 1.7 + 51));
  float body = eFbm(at * 1.7 + bend);
  float cover = smoothstep(0.49, 0.66, body) * smoothstep(0.03, 0.28, dir.y);
  float2 sunward = f.sunDir.xz * 0.16;
  float thick = saturate((eFbm(at * 1.7 + bend + sunward) - 0.42) * 2.4);
  // Measured against the air, which every look and every hour sets.
  float air = luminance(f.fog.rgb);
  float3 bright = lerp(f.fog.rgb, air.xxx, 0.75) * 1.75, shaded = lerp(f.fog.rgb, air.xxx, 0.5) * 1.12;
  return lerp(c, lerp(bright, shaded, thick) * f.skyZenith.w, 0.9 * cover);
}

float3 photographedSky(float3 dir) {
  float azimuth = atan2(dir.x, dir.z) + f.sky.x;
  float2 uv = float2(azimuth / (2 * M_PI_F) + 0.5, acos(clamp(dir.y, -1, 1)) / M_PI_F);
  return min(tSky.SampleLevel(sSky, uv, 0).rgb, 24) * f.sky.y;
}

float4 sky_f(SkyOut i) : SV_Target {
  float3 dir = skyDirection(i.screen);
  float3 c = f.sky.z > 0.5 ? photographedSky(dir) : clouded(gradientSky(dir), dir);
  return float4(gradeOnly(c, i.pos.xy), 1);
}
