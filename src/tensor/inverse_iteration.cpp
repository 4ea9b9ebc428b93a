// Solving (T - shift) y = x again and again turns x to the eigenvector whose value is nearest to
// the shift. It starts from the random vector that grows most, uses the given eigenvalue three
// times, then the Rayleigh quotient of the vector itself until the residual no longer falls.
// Vectors of repeated eigenvalues, and those behind a vanishing pivot, may not come out of this;
// they are completed from what is left of the space.
#include "tensor/inverse_iteration.h"

#include <cfloat>
#include <cmath>
#include <vector>

#include "kernel/basic/dot_product.h"
#include "kernel/basic/random.h"
#include "tensor/double_vec.h"

namespace {
constexpr float tiny = 1e-20f;

template <class T>
T awayFromZero(T v) {
  return std::fabs(v) < tiny ? (v > 0 ? tiny : -tiny) : v;
}

float dot(const kts_FloatVec& a, const kts_FloatVec& b) {
  return kbs_dotProductFloat(a.data(), b.data(), a.size());
}
double dot(const kts_DoubleVec& a, const kts_DoubleVec& b) {
  return kbs_dotProductDouble(a.data(), b.data(), a.size());
}
void subtract(kts_FloatVec& v, const kts_FloatVec& direction, float amount) {
  for (int32_t k = 0; k < v.size(); ++k) v[k] -= direction[k] * amount;
}
void makeOrthogonal(kts_FloatVec& v, const kts_FloatVec& direction) {
  subtract(v, direction, dot(direction, v));
}

class Tridiagonal {
 public:
  explicit Tridiagonal(const kts_FloatMat& t) : n_(t.width()), diagonal_(n_), beside_(n_) {
    krt_require(t.height() >= n_);
    for (int32_t k = 0; k < n_; ++k) {
      krt_require(t[k].size() >= n_);
      diagonal_[k] = t[k][k];
      beside_[k] = k + 1 < n_ ? t[k][k + 1] : 0;
    }
  }

  template <class Vec>
  Vec times(const Vec& y) const {
    Vec z(n_);
    for (int32_t k = 0; k < n_; ++k) {
      z[k] = diagonal_[k] * y[k];
      if (k > 0) z[k] += beside_[k - 1] * y[k - 1];
      if (k + 1 < n_) z[k] += beside_[k] * y[k + 1];
    }
    return z;
  }

  // L * U of this matrix less the shift. There is no pivoting: tiny pivots are replaced.
  void factorize(float shift) {
    lower_.resize(n_);
    pivots_.resize(n_);
    for (int32_t k = 0; k < n_; ++k) {
      const double difference = diagonal_[k] - shift;  // in single precision
      lower_[k] = k > 0 ? beside_[k - 1] / pivots_[k - 1] : 0;
      pivots_[k] = awayFromZero(k > 0 ? difference - lower_[k] * beside_[k - 1] : difference);
    }
  }

  kts_DoubleVec solve(const kts_DoubleVec& x) const {
    kts_DoubleVec y = x;
    for (int32_t k = 1; k < n_; ++k) y[k] -= lower_[k] * y[k - 1];
    y[n_ - 1] /= pivots_[n_ - 1];
    for (int32_t k = n_ - 2; k >= 0; --k) y[k] = (y[k] - beside_[k] * y[k + 1]) / pivots_[k];
    return y;
  }

 private:
  int32_t n_;
  std::vector<float> diagonal_;
  std::vector<float> beside_;  // T(k, k + 1)
  std::vector<double> lower_;
  std::vector<double> pivots_;
};

class Search {
 public:
  Search(const kts_FloatMat& t, const kts_FloatVec& eigenvalues)
      : t_(t), n_(t.width()), eigenvalues_(eigenvalues) {
    const double largest = eigenvalues[0];
    random_ = std::fabs(largest) < 1 ? largest : 1 / largest;
    for (int32_t i = 0; i < std::min(n_, 100); ++i) starts_.push_back(randomVector());
  }

  // Finds the vector of eigenvalue i at right angles to those found before.
  bool find(int32_t i, kts_FloatVec& vector, float& value) {
    if (eigenvalues_[i] == 0) return false;
    t_.factorize(eigenvalues_[i]);
    kts_DoubleVec y;
    if (!(bestStart(y) > 1)) return false;
    refine(y);
    kts_DoubleVec image = t_.times(y);
    value = awayFromZero(float(dot(image, y)));
    if (!isEigenvector(y, image, value) || belongsToLater(i, value)) return false;

    vector.setSize(n_);
    for (int32_t k = 0; k < n_; ++k) vector[k] = float(y[k]);
    for (const kts_FloatVec& a : found_) {
      double amount = 0;
      for (int32_t k = 0; k < n_; ++k) amount += a[k] * vector[k];
      for (int32_t k = 0; k < n_; ++k) vector[k] = float(vector[k] - amount * a[k]);
    }
    if (!(dot(vector, vector) > 0.99)) return false;
    vector.normalize();
    found_.push_back(vector);
    for (kts_FloatVec& start : starts_) makeOrthogonal(start, vector);
    return true;
  }

  // Any unit vector at right angles to those found, and one of them from now on.
  kts_FloatVec complete() {
    kts_FloatVec vector = orthogonalVector({});
    found_.push_back(vector);
    return vector;
  }

  // The vectors of eigenvalues that matter but came out together: the space that the others leave
  // is mapped by T until its axes stand still. An axis that T takes to nothing stays in that space.
  void iterateSubspace(std::vector<kts_FloatVec>& axes, std::vector<float>& values) {
    const int32_t count = int32_t(values.size());
    std::vector<kts_FloatVec> basis;
    for (int32_t j = 0; j < count; ++j) basis.push_back(orthogonalVector(basis));
    axes = basis;
    const float limit = eigenvalues_[0] * 1e-5f;
    const float negligible = limit * limit;
    for (int round = 0; round < 100; ++round) {
      double change = 0;
      for (int32_t j = 0; j < count; ++j) {
        const kts_FloatVec z = t_.times(axes[j]);
        values[j] = std::sqrt(dot(z, z));
        const float scale = values[j] == 0 ? 0 : float(1 / double(values[j]));
        kts_FloatVec step = z * scale;
        step -= axes[j];
        const float d = dot(step, step);

        kts_FloatVec next(n_);
        next.fill(0);
        for (const kts_FloatVec& b : basis) subtract(next, b, -dot(b, z));
        for (int32_t k = 0; k < j; ++k) makeOrthogonal(next, axes[k]);
        if (dot(next, next) <= negligible) {  // rounding errors, without a direction of their own
          next = remainder(basis, axes, j);
          next.normalize();
          const kts_FloatVec image = t_.times(next);
          values[j] = std::sqrt(dot(image, image));
        } else {
          change += d * d;
          next.normalize();
        }
        axes[j] = next;
      }
      if (count * 1e-10 > change) break;
    }
  }

 private:
  kts_FloatVec randomVector() {
    kts_FloatVec v(n_);
    for (float& element : v) {
      random_ = kbs_nextRandomUnit(random_);
      element = float(random_ - 0.5);
    }
    return v;
  }

  kts_FloatVec orthogonalVector(const std::vector<kts_FloatVec>& others) {
    kts_FloatVec v = randomVector();
    for (const kts_FloatVec& a : found_) makeOrthogonal(v, a);
    for (const kts_FloatVec& a : others) makeOrthogonal(v, a);
    v.normalize();
    return v;
  }

  // What the first axes leave of the basis vector that they cover least.
  static kts_FloatVec remainder(const std::vector<kts_FloatVec>& basis,
                                const std::vector<kts_FloatVec>& axes, int32_t count) {
    kts_FloatVec best;
    for (kts_FloatVec rest : basis) {
      for (int32_t k = 0; k < count; ++k) makeOrthogonal(rest, axes[k]);
      if (best.size() == 0 || dot(rest, rest) > dot(best, best)) best = rest;
    }
    return best;
  }

  // The solution for the start vector that grows most, or the first that grows enough, normalised.
  float bestStart(kts_DoubleVec& best) const {
    float growth = -1;
    for (const kts_FloatVec& start : starts_) {
      kts_DoubleVec x;
      x.copy(start);
      const kts_DoubleVec y = t_.solve(x.normalize());
      const float square = float(dot(y, y));
      if (!(square > growth)) continue;
      best = y;
      growth = square;
      if (growth > 10000) break;
    }
    best.normalize();
    return growth;
  }

  void refine(kts_DoubleVec& y) {
    double last = FLT_MAX;
    for (int round = 0; round < 100; ++round) {
      const kts_DoubleVec z = t_.times(y);
      const double quotient = dot(z, y);
      const double inverse = float(1 / awayFromZero(quotient));
      double residual = 0;
      for (int32_t k = 0; k < n_; ++k) {
        const double difference = z[k] * inverse - y[k];
        residual += difference * difference;
      }
      if (round > 2) {
        if (residual >= last) return;
        t_.factorize(awayFromZero(float(quotient)));
      }
      y = t_.solve(y);
      y.normalize();
      last = residual;
    }
  }

  // After a vanishing pivot it may be a mixture of eigenvectors.
  bool isEigenvector(const kts_DoubleVec& y, const kts_DoubleVec& image, float value) const {
    double square = 0;
    for (int32_t k = 0; k < n_; ++k) {
      const double difference = image[k] - value * y[k];
      square += difference * difference;
    }
    const double limit = 1e-4 * eigenvalues_[0];
    return square <= limit * limit;
  }

  bool belongsToLater(int32_t i, float value) const {
    const auto distance = [&](int32_t j) {
      const float d = eigenvalues_[j] - value;
      return d * d;
    };
    for (int32_t j = i + 1; j < eigenvalues_.size(); ++j)
      if (distance(j) < distance(i)) return true;
    return false;
  }

  Tridiagonal t_;
  int32_t n_;
  const kts_FloatVec& eigenvalues_;
  double random_;
  std::vector<kts_FloatVec> starts_;
  std::vector<kts_FloatVec> found_;
};
}  // namespace

kts_FloatVec kst_inverseIterationAll(const kts_FloatMat& t, const kts_FloatVec& eigenvalues,
                                     kts_FloatMat& w) {
  kts_FloatVec result = eigenvalues;
  const int32_t count = eigenvalues.size();
  w.setSize(t.width(), count);
  if (count == 0 || t.width() == 0) return result;

  Search search(t, eigenvalues);
  std::vector<int32_t> failed;
  float largestFailed = 0;
  for (int32_t i = 0; i < count; ++i) {
    if (search.find(i, w[i], result[i])) continue;
    result[i] = eigenvalues[i];
    failed.push_back(i);
    largestFailed = std::max(largestFailed, std::fabs(eigenvalues[i]));
  }
  if (failed.empty()) return result;
  if (eigenvalues.max() * 1e-5 > largestFailed) {
    for (const int32_t i : failed) w[i] = search.complete();
    return result;
  }
  std::vector<kts_FloatVec> axes;
  std::vector<float> values(failed.size());
  search.iterateSubspace(axes, values);
  for (size_t j = 0; j < failed.size(); ++j) {
    w[failed[j]] = axes[j];
    result[failed[j]] = values[j];
  }
  return result;
}

kts_FloatVec kst_inverseIterationRange(const kts_FloatMat& t, const kts_FloatVec& eigenvalues,
                                       kts_FloatMat& w) {
  kts_FloatVec result(eigenvalues.size());
  w.setSize(t.width(), eigenvalues.size());
  int32_t found = 0;
  if (eigenvalues.size() > 0 && t.width() > 0) {
    Search search(t, eigenvalues);
    for (int32_t i = 0; i < eigenvalues.size(); ++i)
      if (search.find(i, w[found], result[found])) ++found;
  }
  w.resize(found);
  result.resize(found);
  return result;
}
