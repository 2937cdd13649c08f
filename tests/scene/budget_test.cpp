/*
 * Charges scene costs right up to their limits inside Budget::Metafile scopes, to pin down when
 * one more unit throws and when the account starts afresh.
 */
#include "scene/budget.h"

#include <gtest/gtest.h>

#include <memory>

#include "common/errors.h"
#include "common/limits.h"
#include "scene/nodes.h"

namespace korvo::scene {
namespace {

TEST(BudgetTest, EveryStepPastALimitFails) {
  Budget::Metafile outermost;
  Budget::Spend(Cost::kPixels, limits::kMaxScenePixels);
  EXPECT_THROW(Budget::Spend(Cost::kPixels), InvalidOperationException);
  // The failed spend still counts, so the account stays past its limit and even building a node
  // throws.
  EXPECT_THROW(ShapeNode(), InvalidOperationException);
  EXPECT_THROW(Budget::Check(), InvalidOperationException);
}

TEST(BudgetTest, NestedMetafilesShareOneAccountThatEndsWithTheOutermost) {
  {
    Budget::Metafile outermost;
    Budget::Spend(Cost::kClipVertices, limits::kMaxClipVertices);
    Budget::Metafile nested;
    EXPECT_THROW(Budget::Spend(Cost::kClipVertices), InvalidOperationException);
  }
  Budget::Metafile next;
  EXPECT_NO_THROW(Budget::Spend(Cost::kClipVertices));
}

TEST(BudgetTest, SavedStatesAreCountedAsLongAsTheyLast) {
  Budget::Metafile metafile;
  for (int i = 0; i < 3; ++i) {
    Budget::Spend(Cost::kSavedStates, limits::kMaxSavedStates);
    // A negative amount gives the states back; without it the second round would go past the
    // limit.
    Budget::Spend(Cost::kSavedStates, -limits::kMaxSavedStates);
  }
}

TEST(BudgetTest, MetafilesNestFourDeep) {
  const auto nest = [](const auto& self, int depth) -> void {
    Budget::Metafile metafile;
    if (depth > 0) self(self, depth - 1);
  };
  // Depth 4 opens five scopes, the outermost and four nested in it; depth 5 opens a sixth.
  EXPECT_NO_THROW(nest(nest, 4));
  EXPECT_THROW(nest(nest, 5), InvalidOperationException);
}

}  // namespace
}  // namespace korvo::scene
