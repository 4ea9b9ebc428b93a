#include "cue/logistic.h"

#include <bit>
#include <utility>

#include "kernel/runtime/wide.h"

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

constexpr int32_t pieceCount = 40;
constexpr float lowest = 1e-5f;
constexpr float highest = 0.99999f;

// The next two functions take a scalar or a vector of lanes.

// The index of the piece that x lies in, for |x| <= 10.5; beyond 10 it is outside the table. Adding
// 1.5 * 2^23 rounds a float to an integer, ties to even, and leaves that in its low bits.
template <class Ints, class Floats>
KRT_INLINE Ints pieceOf(const Floats& x) {
  constexpr float noFraction = 0x1.8p23f;
  const Floats sum = 2 * x - 0.49999f + noFraction;
  return krt_load<Ints>(&sum) - std::bit_cast<int32_t>(noFraction) + pieceCount / 2;
}

template <class Floats>
KRT_INLINE Floats onPiece(const Floats& x, const Floats& piece, const Floats& base,
                          const Floats& slope) {
  return base + (x - (-10 + 0.5f * piece)) * slope;
}

template <class L, size_t... lane>
KRT_INLINE typename L::Floats logisticOfLanes(typename L::Floats x, std::index_sequence<lane...>) {
  using Ints = typename L::Ints;
  using Floats = typename L::Floats;
  x = x >= -10.5f ? x : -10.5f;  // NaN counts as this value too.
  x = x < 10.5f ? x : 10.5f;
  const Ints piece = pieceOf<Ints>(x);
  const Ints exists = (piece >= 0) & (piece < pieceCount);
  const Ints at = piece & exists;
  const Floats inside =
      onPiece(x, __builtin_convertvector(piece, Floats), Floats{pieces[at[lane]].base...},
              Floats{pieces[at[lane]].slope...});
  return exists ? inside : piece < 0 ? Floats() + lowest : Floats() + highest;
}

}  // namespace

float kvc_logistic(float x) {
  if (x > 10.5f) return highest;
  if (!(x >= -10.5f)) return lowest;  // NaN counts as this value too.
  const int32_t i = pieceOf<int32_t>(x);
  if (i < 0) return lowest;
  if (i >= pieceCount) return highest;
  return onPiece(x, float(i), pieces[i].base, pieces[i].slope);
}

void kvc_logistics(float* values, int32_t count) {
  krt_wide([=]<class L>(L) {
    for (int32_t i = 0; i < count; i += L::count)
      krt_store(values + i, logisticOfLanes<L>(krt_load<typename L::Floats>(values + i),
                                               std::make_index_sequence<L::count>()));
  });
}
