/*
 * Checks the conversion between angles and rotation matrices for both orders of turning. Angles
 * must survive the way to a matrix and back, except at the poles, where several sets of angles
 * describe one rotation and a fixed choice is expected.
 */
#include "detector/rotation.h"

#include <gtest/gtest.h>

#include "support/expect_fatal.h"
#include "support/stream_forms.h"

namespace {

void expectNear(const kts_Float3DVec& a, const kts_Float3DVec& b, double tolerance = 1e-3) {
  EXPECT_NEAR(a.x, b.x, tolerance);
  EXPECT_NEAR(a.y, b.y, tolerance);
  EXPECT_NEAR(a.z, b.z, tolerance);
}

TEST(Rotation, GivesTheAnglesBack) {
  for (const int32_t order : {0, 1}) {
    SCOPED_TRACE(order);
    for (const kts_Float3DVec& angles : {kts_Float3DVec(0, 0, 0), kts_Float3DVec(10, 20, 30),
                                         kts_Float3DVec(-40, -70, 170), kts_Float3DVec(5, -5, -90)})
      expectNear(qde_anglesFromRotation(qde_rotationFromAngles(angles, order), order), angles);
    // A quarter turn in the plane moves x to y.
    expectNear(qde_rotationFromAngles({0, 0, 90}, order).map({1, 2, 3}), {-2, 1, 3});
    // At a tilt of 90 other angles may come back for the same rotation, so the test compares where
    // both matrices take a vector. The tolerance is wider here.
    const kts_Float3DMat pole = qde_rotationFromAngles({90, 20, 30}, order);
    const kts_Float3DMat again = qde_rotationFromAngles(qde_anglesFromRotation(pole, order), order);
    expectNear(again.map({1, 2, 3}), pole.map({1, 2, 3}), 2e-2);
  }
  // Only the orders 0 and 1 exist, in both directions.
  EXPECT_FATAL(qde_rotationFromAngles({0, 0, 0}, 2));
  EXPECT_FATAL(qde_anglesFromRotation(kts_Float3DMat::diagonal(1), -1));
}

TEST(Rotation, ChoosesAnAnswerAtThePoles) {
  // Exactly sideways, or exactly up: one of the angles is free.
  expectNear(qde_anglesFromRotation({0, 0, -1, 0, 1, 0, 1, 0, 0}, 0), {0, 90, 0});
  expectNear(qde_anglesFromRotation({1, 0, 0, 0, 0, 1, 0, -1, 0}, 0), {90, 0, 0});
  expectNear(qde_anglesFromRotation({0, 0, -1, 0, 1, 0, 1, 0, 0}, 1), {0, 90, 0});
  expectNear(qde_anglesFromRotation({0, -1, 0, 1, 0, 0, 0, -1, 0}, 1), {90, 0, 90});
}

}  // namespace
