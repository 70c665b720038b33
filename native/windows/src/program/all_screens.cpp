#include "ui/registry.h"

// Which screens the program has.
namespace pvw {

#define FAMILY(name) ScreenFamily name();
#include "program/families.inc"
#undef FAMILY

const Registry& allScreens() {
  static const Registry all({
#define FAMILY(name) name(),
#include "program/families.inc"
#undef FAMILY
  });
  return all;
}

}  // namespace pvw
