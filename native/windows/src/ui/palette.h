/*
 * Constants for the colours that screens share, and a helper that thins them out.
 */
#pragma once
#include "platform/canvas.h"

// The interface's colours by their role. Vary the alpha with faded(), not the colour.
namespace pvw {

using platform::Colour;

inline constexpr Colour accent{1.000f, 0.714f, 0.580f, 1};
inline constexpr Colour ink{0.871f, 0.886f, 0.929f, 1};  // texts
inline constexpr Colour inkOnAccent{0.106f, 0.078f, 0.063f, 1};
inline constexpr Colour secondaryText{0.678f, 0.784f, 0.961f, 1};
// Taken from the platform's frame colour, so that a change there reaches the panels too.
inline constexpr Colour panelColour = platform::frameColour;
inline constexpr Colour fieldColour{0.050f, 0.066f, 0.090f, 1};
inline constexpr Colour cardColour{0.137f, 0.173f, 0.224f, 1};
inline constexpr Colour cardHighlighted{0.190f, 0.235f, 0.300f, 1};
inline constexpr Colour listRowColour{0.094f, 0.122f, 0.161f, 1};
inline constexpr Colour warning{0.940f, 0.420f, 0.400f, 1};
inline constexpr Colour routeStart{0.36f, 0.60f, 0.45f, 1};
inline constexpr Colour black{0, 0, 0, 1};
inline constexpr Colour white{1, 1, 1, 1};

// Multiplies the alpha instead of setting it, so fading adds up: 0.5 applied twice to an opaque
// colour gives 0.25. The colour is a copy, and the constant stays as it is.
constexpr Colour faded(Colour colour, float alpha) {
  colour.a *= alpha;
  return colour;
}

}  // namespace pvw
