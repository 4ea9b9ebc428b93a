/*
 * Joins neighbouring blocks with similar displacements in a union-find forest, then scores the
 * sizes of the groups. Each call of score resets links_, which join and leaderOf work on.
 */
#include "cue/bits/displacement_groups.h"

float qfh_DisplacementGroups::score(int32_t cols, int32_t maxDev) {
  const int32_t blocks = displacements.size();
  if (blocks == 0) return 0;
  links_.setSize(blocks);
  links_.fill(-1);

  // Squared, because it is compared with squared distances.
  const double limit = kts_Int2DVec(maxDev, 0).sqrNorm();
  const auto joinIfAlike = [&](int32_t a, int32_t b) {
    if ((displacements[a] - displacements[b]).sqrNorm() < limit) join(a, b);
  };
  for (int32_t i = 0; i < blocks; ++i) {
    if (i % cols > 0) joinIfAlike(i - 1, i);
    if (i >= cols) joinIfAlike(i - cols, i);
  }

  int32_t count = 0;
  // A leader with -5 adds 3. Single blocks, pairs and links to a parent add 0.
  for (const int32_t link : links_) count += std::max(-link - 2, 0);
  return float(count) / float(blocks);
}

int32_t qfh_DisplacementGroups::leaderOf(int32_t block) const {
  while (links_[block] >= 0) block = links_[block];
  return block;
}

// Union by size, which keeps the paths to the leaders short.
void qfh_DisplacementGroups::join(int32_t a, int32_t b) {
  int32_t larger = leaderOf(a);
  int32_t smaller = leaderOf(b);
  if (larger == smaller) return;
  // Leaders hold negative sizes, so the greater value marks the smaller group.
  if (links_[larger] > links_[smaller]) std::swap(larger, smaller);
  links_[larger] += links_[smaller];
  links_[smaller] = larger;
}
