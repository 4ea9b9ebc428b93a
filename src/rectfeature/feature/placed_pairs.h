// Pairs of rectangles (rect_pairs.h) in the form that evaluation reads. A window is the entry of
// the integral image from which the corners count; the caller has checked that all lie inside.
#pragma once

#include <cstdint>
#include <span>

// A rectangle as it lies in an integral image of one width, at one scale and mirror mode.
struct krf_PlacedRect {
  int32_t corners[4];       // offsets: top left, top right, bottom left, bottom right
  uint32_t areaReciprocal;  // with 24 fraction bits

  int32_t mean(const uint32_t* window) const {
    const uint32_t sum =
        window[corners[0]] - window[corners[1]] - window[corners[2]] + window[corners[3]];
    return int32_t(sum * areaReciprocal >> 24);
  }
};

struct krf_PlacedPair {
  krf_PlacedRect first;
  krf_PlacedRect second;
  float votes[3];  // for darker, equal and brighter

  float vote(const uint32_t* window) const {
    const int32_t difference = first.mean(window) - second.mean(window);
    return votes[(difference >= 0) + (difference > 0)];
  }
};

// For each of the windows at window + xs[i], the sum of the votes in the order of the pairs. The
// positions ascend.
void krf_sumVotes(std::span<const krf_PlacedPair> pairs, const uint32_t* window,
                  std::span<const int32_t> xs, float* sums);
