// Results that must be the same on every machine, compared with the list in tests/fingerprints.txt.
//
//   expectBits("tensor product 8x8", product.data(), product.size());   the very same bits
//   expectNear("gabor kernel", values, 1e-5);                           up to a relative error
//
// Plain arithmetic and square roots give the same bits everywhere, so use expectBits for whatever
// stays with them, and expectNear where exp, pow, log or an angle function takes part. Call them
// from the tests of any folder, on the result of fixed input. IDREL_WRITE_FINGERPRINTS=1 puts the
// results of a run into the list; look at the difference before you commit it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

void expectHash(const std::string& name, const void* bytes, size_t size);

template <class T>
void expectBits(const std::string& name, const T* values, int64_t count) {
  static_assert(std::is_arithmetic_v<T>, "padding would be part of the result");
  expectHash(name, values, size_t(count) * sizeof(T));
}

// The error allowed is relative to the largest of the values.
void expectNear(const std::string& name, const std::vector<double>& values, double tolerance);
