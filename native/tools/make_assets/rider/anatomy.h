#pragma once

namespace rider {

// How far muscles and bones, or what lies in a pocket, stand out of the plain rings of a body, in metres: by the
// way round it and the metres along it from its first ring.
namespace anatomy {
float trunk(float around, float metres);  // what shows through a tight cloth
float jersey(float around, float metres);
float arm(float around, float metres);
float leg(float around, float metres);
float face(float around, float metres);

// A soft spot of a body: 1 in its middle, nothing far beyond its size.
float spot(float around, float metres, float middle, float at, float wide, float high);
}  // namespace anatomy

}  // namespace rider
