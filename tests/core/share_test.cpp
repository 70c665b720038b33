/*
 * Checks that share ids are accepted only in their exact form, and which kind a prefix names.
 */
#include "pv/social/share.h"

#include <gtest/gtest.h>

namespace {

// The last id has the right 16 characters after its dash in number but not in kind. shareKind
// still answers "program", so a kind does not prove an id valid.
TEST(share, idsAndTheirKinds) {
  const struct {
    const char* id;
    bool valid;
    const char* kind;
  } cases[] = {{"wk-0123456789abcdef", true, "workout"}, {"pg-0123456789abcdef", true, "program"},
               {"rt-0123456789abcdef", true, "route"},   {"rt-0123456789abcde", false, "route"},
               {"rt-0123456789abcdef0", false, "route"}, {"wk-0123456789abcdeF", false, "workout"},
               {"xx-0123456789abcdef", false, ""},       {"wk", false, ""},
               {"pg-../../settings.j", false, "program"}};
  for (const auto& [id, valid, kind] : cases) {
    EXPECT_EQ(pv::isShareId(id), valid) << id;
    EXPECT_EQ(pv::shareKind(id), kind) << id;
  }
}

}  // namespace
