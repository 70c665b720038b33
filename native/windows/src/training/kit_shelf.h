#pragma once

namespace pvw {

// The rider's kit designs, and the one that is being drawn.
struct KitShelf {};

}  // namespace pvw
