// Flat shapes and coverage masks. One instance is one shape; its quad holds whole pixels and is already clipped.
// Short pixel shaders instead of one with branches: a software device runs both sides of every branch. And nothing
// is "nointerpolation", though most values are the same at all corners: only then does it fill a quad as one
// rectangle, which halves the time of a frame.

cbuffer Screen : register(b0) {
  float4 toClip;  // 2 / width, -2 / height
};

float2 cornerOf(uint vertex, float4 quad) {
  bool right = vertex == 1 || vertex == 4 || vertex == 5;
  bool bottom = vertex == 2 || vertex == 3 || vertex == 5;
  return float2(right ? quad.z : quad.x, bottom ? quad.w : quad.y);
}

float4 clipPosition(float2 pixel) { return float4(pixel * toClip.xy + float2(-1, 1), 0, 1); }

// --- shapes with an analytic edge ---

struct ShapeIn {
  float4 quad : QUAD;      // left, top, right, bottom
  float4 box : BOX;        // centre, half size
  float4 form : FORM;      // direction of its x axis, corner radius, width of the rim
  float4 colour : COLOUR;  // premultiplied; of a textured shape its opacity
  float4 across : ACROSS;  // u = x * across.x + y * across.y + across.z; w: textured
  float4 down : DOWN;      // v alike; w: alpha is ignored
  float4 clip : CLIP;      // centre, half size
  float4 mask : MASK;      // mask texel = pixel + xy; z: masked; w: corner radius of the clip
  uint vertex : SV_VertexID;
};

struct Shape {
  float4 position : SV_Position;
  float2 place : PLACE;  // from the centre, along the shape's own axes
  float4 box : BOX;  // half size, corner radius, width of the rim
  float4 colour : COLOUR;
  float4 texel : TEXEL;  // uv; textured; alpha is ignored
  float4 clip : CLIP;
  float4 mask : MASK;
};

Shape shapeVertex(ShapeIn input) {
  Shape output;
  float2 pixel = cornerOf(input.vertex, input.quad);
  float2 away = pixel - input.box.xy;
  float2 axis = input.form.xy;
  output.position = clipPosition(pixel);
  output.place = float2(dot(away, axis), dot(away, float2(-axis.y, axis.x)));
  output.box = float4(input.box.zw, input.form.zw);
  output.colour = input.colour;
  output.texel = float4(dot(pixel, input.across.xy) + input.across.z, dot(pixel, input.down.xy) + input.down.z,
                        input.across.w, input.down.w);
  output.clip = input.clip;
  output.mask = input.mask;
  return output;
}

// How much of the pixel around a place lies in a rounded rectangle. Exact for straight edges, also of shapes
// thinner than a pixel.
float covered(float2 place, float2 halfSize, float radius) {
  float2 beyond = abs(place) - halfSize;
  float2 along = saturate(min(0.5 - beyond, 2 * halfSize));
  float2 corner = beyond + radius;
  float rounded = saturate(radius + 0.5 - length(corner));
  return min(corner.x, corner.y) > 0 && radius > 0.25 ? rounded : along.x * along.y;
}

float rimCovered(Shape input) {
  float rim = input.box.w;
  return covered(input.place, input.box.xy, input.box.z) -
         covered(input.place, input.box.xy - rim, max(input.box.z - rim, 0));
}

float4 plainPixel(Shape input) : SV_Target { return input.colour; }

float4 fillPixel(Shape input) : SV_Target {
  return input.colour * covered(input.place, input.box.xy, input.box.z);
}

float4 rimPixel(Shape input) : SV_Target { return input.colour * rimCovered(input); }

Texture2D<float4> picture : register(t0);
Texture2D<float> coverage : register(t1);
SamplerState smoothly : register(s0);

float4 paintedPixel(Shape input) : SV_Target {
  float amount = input.box.w > 0 ? rimCovered(input) : covered(input.place, input.box.xy, input.box.z);
  amount *= covered(input.position.xy - input.clip.xy, input.clip.zw, input.mask.w);
  float masked = coverage.Load(int3(int2(input.position.xy) + int2(round(input.mask.xy)), 0));
  amount *= lerp(1, masked, input.mask.z);
  // A photograph that is drawn smaller than it is would else be soft: between two sizes the larger one is nearer.
  float4 texel = picture.SampleBias(smoothly, input.texel.xy, -0.7);
  texel.a = max(texel.a, input.texel.w);
  return input.colour * lerp(float4(1, 1, 1, 1), texel, input.texel.z) * amount;
}

// --- glyphs and paths: a colour through a mask ---

struct MarkIn {
  float4 quad : QUAD;
  float2 shift : SHIFT;  // mask texel = pixel + shift
  float4 colour : COLOUR;
  uint vertex : SV_VertexID;
};

struct Mark {
  float4 position : SV_Position;
  float2 shift : SHIFT;
  float4 colour : COLOUR;
};

Mark markVertex(MarkIn input) {
  Mark output;
  output.position = clipPosition(cornerOf(input.vertex, input.quad));
  output.shift = input.shift;
  output.colour = input.colour;
  return output;
}

float4 markPixel(Mark input) : SV_Target {
  return input.colour * coverage.Load(int3(int2(input.position.xy) + int2(round(input.shift)), 0));
}
