// Scores a grid of blocks by how they move from one picture to another. Between two pictures of one
// face, neighbouring blocks move alike; between different faces they scatter.
#pragma once

#include "kernel/basic/int_arr.h"
#include "tensor/int_points.h"

class qfh_DisplacementGroups {
 public:
  kts_Int2DVecArr displacements;  // row by row

  // Neighbours whose displacements differ by less than maxDev belong to one group, and a group of m
  // blocks counts m - 2. The score is that count over the number of blocks; 0 without blocks.
  // `cols` must divide the number of blocks.
  float score(int32_t cols, int32_t maxDev);

 private:
  int32_t leaderOf(int32_t block) const;
  void join(int32_t a, int32_t b);

  // A union-find forest: each block's parent, or for a group's leader minus the size of the group.
  kbs_IntArr links_;
};
