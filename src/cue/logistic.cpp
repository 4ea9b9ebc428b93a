#include "cue/logistic.h"

#include <bit>
#include <cstdint>

namespace {

struct Piece {
  float base;
  float slope;
};

// Piece i begins at -10 + i / 2.
constexpr Piece pieces[] = {
    {4.53979e-5f, 5.88967e-5f},   {7.48462e-5f, 9.70967e-5f},  {0.000123395f, 0.000160065f},
    {0.000203427f, 0.000263846f}, {0.00033535f, 0.000434857f}, {0.000552779f, 0.000716545f},
    {0.000911051f, 0.00118026f},  {0.00150118f, 0.00194288f},  {0.00247262f, 0.00319503f},
    {0.00407014f, 0.00524543f},   {0.00669285f, 0.00858818f},  {0.0109869f, 0.0139985f},
    {0.0179862f, 0.022652f},      {0.0293122f, 0.0362273f},    {0.0474259f, 0.0568646f},
    {0.0758582f, 0.0866895f},     {0.119203f, 0.126445f},      {0.182426f, 0.173032f},
    {0.268941f, 0.217198f},       {0.377541f, 0.244919f},      {0.5f, 0.244919f},
    {0.622459f, 0.217198f},       {0.731059f, 0.173032f},      {0.817575f, 0.126445f},
    {0.880797f, 0.0866895f},      {0.924142f, 0.0568646f},     {0.952574f, 0.0362272f},
    {0.970688f, 0.022652f},       {0.982014f, 0.0139986f},     {0.989013f, 0.00858819f},
    {0.993307f, 0.00524533f},     {0.99593f, 0.00319505f},     {0.997527f, 0.00194287f},
    {0.998499f, 0.00118029f},     {0.999089f, 0.000716567f},   {0.999447f, 0.000434875f},
    {0.999665f, 0.00026381f},     {0.999797f, 0.000160098f},   {0.999877f, 9.70364e-5f},
    {0.999925f, 5.88894e-5f},
};

// Nearest, ties to even, for |x| < 2^22: the sum has no room for a fraction.
int32_t nearest(float x) {
  constexpr float noFraction = 0x1.8p23f;
  return std::bit_cast<int32_t>(x + noFraction) - std::bit_cast<int32_t>(noFraction);
}

}  // namespace

float kvc_logistic(float x) {
  if (x > 10.5f) return 0.99999f;
  if (!(x >= -10.5f)) return 1e-5f;  // NaN, too
  const int32_t i = nearest(2 * x - 0.49999f) + 20;
  if (i < 0) return 1e-5f;
  if (i >= 40) return 0.99999f;
  const float start = -10 + 0.5f * float(i);
  return pieces[i].base + (x - start) * pieces[i].slope;
}
