/*
 * Measures the distance between two vectors, so the tolerance bounds the combined error of all
 * components and not each one; a NaN anywhere fails, because its distance compares false.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/math/math.h"

namespace scenix {

// EXPECT_TRUE(Near(actual, {1, 2, 3}))
template <glm::length_t N>
testing::AssertionResult Near(const glm::vec<N, float>& actual,
                              const std::type_identity_t<glm::vec<N, float>>& expected,
                              float tolerance = 1e-3f) {
  if (glm::distance(actual, expected) <= tolerance) return testing::AssertionSuccess();
  auto failure = testing::AssertionFailure() << "it is";
  for (glm::length_t i = 0; i < N; ++i) failure << " " << actual[i];
  return failure;
}

}  // namespace scenix
