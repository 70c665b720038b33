#pragma once

namespace rider {

// How far muscles and bones, or what lies in a pocket, stand out of the plain rings of a body, in metres: by the
// way round it and the metres along it from its first ring.
namespace anatomy {
float jersey(float around, float metres);  // what shows through it
float arm(float around, float metres);
float leg(float around, float metres);
}  // namespace anatomy

}  // namespace rider
