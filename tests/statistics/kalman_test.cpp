/*
 * Runs the three filters kst_KalmanReg, kst_KalmanSeq and kst_KalmanSRIF on small systems and
 * compares their state and covariance with a plain filter in double precision or with numbers
 * worked out by hand. A Model holds the system and hands it to a filter by writing the binary
 * stream form that the filter then reads. After that a test queues measurements with setAbsMex(),
 * applies them with mexsUpdate() and moves on in time with timeUpdate(). Typed tests repeat the
 * same steps for each filter class, and the rest cover behaviour that differs between them, such
 * as what is fatal and what is just a warning.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "kernel/runtime/module_registry.h"
#include "statistics/kalman_reg.h"
#include "statistics/kalman_seq.h"
#include "statistics/kalman_srif.h"
#include "support/expect_fatal.h"
#include "support/fingerprints.h"
#include "support/make_vec.h"
#include "support/stream_forms.h"
#include "support/warnings.h"

namespace {

// A filter in double precision, straight from a textbook.
class Mat {
 public:
  // The vector starts out as zeros, which the product relies on when it adds up its terms.
  Mat(int rows, int columns) : rows(rows), columns(columns), v(size_t(rows * columns)) {}
  // Left implicit so that a kts_FloatMat can be passed wherever the textbook filter expects a Mat.
  Mat(const kts_FloatMat& mat) : Mat(mat.height(), mat.width()) {
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j) (*this)(i, j) = mat[i][j];
  }
  double& operator()(int i, int j) { return v[size_t(i * columns + j)]; }
  double operator()(int i, int j) const { return v[size_t(i * columns + j)]; }

  int rows, columns;
  std::vector<double> v;
};

Mat operator*(const Mat& a, const Mat& b) {
  Mat product(a.rows, b.columns);
  for (int i = 0; i < a.rows; ++i)
    for (int j = 0; j < b.columns; ++j)
      for (int k = 0; k < a.columns; ++k) product(i, j) += a(i, k) * b(k, j);
  return product;
}

// Takes a by value and returns the changed copy. A factor of -1 subtracts. Both matrices must have
// the same shape, as the loop runs over the elements of a without looking at b.
Mat add(Mat a, const Mat& b, double factor = 1) {
  for (size_t i = 0; i < a.v.size(); ++i) a.v[i] += factor * b.v[i];
  return a;
}

Mat transposed(const Mat& a) {
  Mat result(a.columns, a.rows);
  for (int i = 0; i < a.rows; ++i)
    for (int j = 0; j < a.columns; ++j) result(j, i) = a(i, j);
  return result;
}

// Applies the row steps that turn the matrix into the unit matrix to a unit matrix as well, which
// thereby becomes the inverse.
Mat inverse(Mat a) {  // of a positive definite matrix: no pivots needed
  const int n = a.rows;
  Mat result(n, n);
  for (int i = 0; i < n; ++i) result(i, i) = 1;
  for (int c = 0; c < n; ++c) {
    // Kept in a variable because the loop below overwrites a(c, c) while it is still dividing by
    // it. The factor further down is copied for the same reason.
    const double pivot = a(c, c);
    for (int j = 0; j < n; ++j) a(c, j) /= pivot, result(c, j) /= pivot;
    for (int i = 0; i < n; ++i) {
      if (i == c) continue;
      const double factor = a(i, c);
      for (int j = 0; j < n; ++j)
        a(i, j) -= factor * a(c, j), result(i, j) -= factor * result(c, j);
    }
  }
  return result;
}

struct Textbook {
  Mat x, p;

  // The state and the covariance may move by different matrices. That is needed for a system whose
  // state stays put while its covariance follows a Jacobian.
  void predict(const Mat& phi, const Mat& covarianceMove, const Mat& q) {
    x = phi * x;
    p = add(covarianceMove * p * transposed(covarianceMove), q);
  }
  // Each row of h belongs to one measurement. The gain must come from the covariance before the
  // correction, so p changes last.
  void correct(const Mat& h, const Mat& y, const Mat& r) {
    const Mat gain = p * transposed(h) * inverse(add(h * p * transposed(h), r));
    x = add(x, gain * add(y, h * x, -1));
    p = add(p, gain * h * p, -1);
  }
};

// The system in the form of the tests: transition[k] and processNoise[k] are multiplied by the
// k-th power of the time step. The system class is 0 for a plain model, 1 where a Jacobian is set
// and 2 where the test hands in a prediction.
struct Model {
  int32_t systemClass = 0;
  kts_FloatMat initCov, noise, control;
  std::vector<kts_FloatMat> transition, processNoise;  // coefficients of the powers of the step

  // Writes the fields in the order that the StreamForm test shows as text, then lets the filter
  // read them. A change of that form must be followed here. The class is a template parameter
  // because the header comes from its static descriptor.
  template <class Filter>
  void give(Filter& filter) const {
    ksm_MemOutStream out(ksm_BINARY);
    Filter::descriptor().writeHeader(out);
    out.writeI32(100);
    out.writeI32(systemClass);
    initCov.write(out);
    noise.write(out);
    control.write(out);
    // The stream wants one vector per matrix element with its coefficients by power, whereas the
    // model has one matrix per power. For a place that gains speed * dt, element (0, 1) is written
    // as (0, 1).
    for (const auto* table : {&transition, &processNoise})
      for (int32_t i = 0; i < initCov.height(); ++i)
        for (int32_t j = 0; j < initCov.height(); ++j) {
          kts_FloatVec element(int32_t(table->size()));
          for (size_t k = 0; k < table->size(); ++k) element[int64_t(k)] = (*table)[k][i][j];
          element.write(out);
        }
    // From here on come dTE, the three coefficient orders and the version of the derived class.
    out.writeFloat(0);
    out.writeI32(int32_t(transition.size()));
    out.writeI32(int32_t(processNoise.size()));
    out.writeI32(0);
    out.writeI32(100);
    ksm_MemInStream in(out.data(), size_t(out.size()), ksm_BINARY);
    filter.read(in);
  }
};

kts_FloatMat randomCovariance(int32_t n, std::mt19937& random) {
  const kts_FloatMat root = randomMat(n, n, random);
  kts_FloatMat unit;
  unit.initIdentity(n);
  // A matrix times its transpose has no negative eigenvalues. Half the unit matrix lifts them to
  // 0.5 or more, so the result can be inverted without pivots.
  return root * root.transposed() + unit * 0.5f;
}

// Needs at least one coefficient, as the first gives the shape. The power for k = 0 is 1, so that
// matrix counts in full.
Mat polynomial(const std::vector<kts_FloatMat>& coefficients, double dt) {
  Mat sum(coefficients[0].height(), coefficients[0].width());
  for (size_t k = 0; k < coefficients.size(); ++k)
    sum = add(sum, coefficients[k], std::pow(dt, double(k)));
  return sum;
}

// One state with variance 2 that stays where it is and gains variance 1 per time update, seen by
// measurements whose noises are independent. The numbers in the tests below follow from this.
Model scalarModel(float noise, int32_t measurements = 1) {
  Model model;
  model.initCov = makeMat({{2}});
  model.noise.setSize(measurements, measurements);
  model.noise.fill(0);
  for (int32_t i = 0; i < measurements; ++i) model.noise[i][i] = noise;
  model.transition = {makeMat({{1}})};
  model.processNoise = {makeMat({{1}})};
  return model;
}

// The tolerance grows with the largest variance but never falls below 0.002, since single
// precision loses more absolute accuracy when the numbers are large.
void expectEstimate(const kst_Kalman& filter, const Textbook& book, const std::string& where) {
  double scale = 1;
  for (const double v : book.p.v) scale = std::max(scale, std::fabs(v));
  const kts_FloatMat covariance = filter.covariance();
  for (int i = 0; i < book.x.rows; ++i) {
    EXPECT_NEAR(filter.state()[i], book.x(i, 0), 2e-3 * scale) << where;
    for (int j = 0; j < book.x.rows; ++j)
      EXPECT_NEAR(covariance[i][j], book.p(i, j), 2e-3 * scale) << where;
  }
}

TEST(Kalman, AllFormsAgreeWithATextbookFilterOnRandomSystems) {
  std::mt19937 random(7);
  for (int trial = 0; trial < 60; ++trial) {
    // The sizes 1 to 5 and 1 to 4 and the correlation in every third trial repeat after 5, 4 and 3
    // trials. These have no common factor, so 60 trials meet each combination.
    const int32_t n = 1 + trial % 5;
    const int32_t m = 1 + trial % 4;
    const bool correlated = trial % 3 == 0;
    Model model;
    // Changes after every five trials, so that each state size occurs with both classes.
    model.systemClass = trial / 5 % 2;
    model.initCov = randomCovariance(n, random);
    model.noise = randomCovariance(m, random);
    for (int32_t i = 0; i < m; ++i)
      for (int32_t j = 0; j < m; ++j)
        if (!correlated && i != j) model.noise[i][j] = 0;
    kts_FloatMat unit;
    unit.initIdentity(n);
    model.transition = {unit, randomMat(n, n, random) * 0.3f, randomMat(n, n, random) * 0.1f};
    model.processNoise = {randomCovariance(n, random) * 0.1f, randomCovariance(n, random) * 0.1f};
    kts_FloatMat jacobian = unit + randomMat(n, n, random) * 0.2f;

    kst_KalmanReg reg;
    kst_KalmanSeq seq;
    kst_KalmanSRIF srif;
    model.give(reg);
    model.give(seq);
    model.give(srif);
    Textbook book{Mat(n, 1), model.initCov};
    std::vector<kst_Kalman*> filters = {&reg, &srif};
    // kst_KalmanSeq joins in for a diagonal noise matrix alone, as it has no use for noise shared
    // between measurements.
    if (!correlated) filters.push_back(&seq);
    if (model.systemClass == 1)
      for (kst_Kalman* filter : filters) filter->setSystemJacobian(jacobian);

    for (int step = 0; step < 8; ++step) {
      const std::string where = "trial " + std::to_string(trial) + " step " + std::to_string(step);
      const int32_t count = 1 + step % m;
      // One row for each measurement and one column for each state.
      const kts_FloatMat h = randomMat(n, count, random);
      const kts_FloatVec y = randomVec(count, random);
      Mat measured(count, 1);
      for (int32_t i = 0; i < count; ++i) measured(i, 0) = y[i];
      // With fewer measurements than the noise matrix has rows, the first ones count, hence its
      // leading block.
      book.correct(h, measured, kst_leadingBlock(model.noise, count, count));
      for (kst_Kalman* filter : filters) {
        filter->setAbsMex(y, h);
        EXPECT_TRUE(filter->mexsUpdate());
        expectEstimate(*filter, book, where + " " + filter->classId().name);
      }
      // The step changes every time, so the filters must evaluate their polynomials anew. The
      // textbook gets the rounded float, not the double, to work with the same step.
      const float dt = float(0.1 * (step % 3 + 1));
      const Mat phi = polynomial(model.transition, double(dt));
      // In system class 1 the time update leaves the state alone and moves the covariance by the
      // Jacobian, so the textbook gets the unit matrix for the state.
      book.predict(model.systemClass == 1 ? Mat(unit) : phi,
                   model.systemClass == 1 ? Mat(jacobian) : phi,
                   polynomial(model.processNoise, double(dt)));
      for (kst_Kalman* filter : filters) filter->timeUpdate(dt);
      // The other filters show the effect of their time update in the comparison after the next
      // correction.
      expectEstimate(reg, book, where + " after the time update");
    }
    // Errors carry over into later steps, so one failed trial ends the test instead of flooding
    // the log.
    if (HasFailure()) return;
  }
}

// A point with place and speed, of which the place is seen.
TEST(Kalman, SameBitsEverywhere) {
  Model model;
  model.initCov = makeMat({{2, 0.5f}, {0.5f, 1}});
  model.noise = makeMat({{0.25f}});
  model.transition = {makeMat({{1, 0}, {0, 1}}), makeMat({{0, 1}, {0, 0}})};
  model.processNoise = {makeMat({{0.01f, 0}, {0, 0.02f}})};
  std::vector<float> track;
  // Each filter adds 20 steps of two states and four covariances, 120 floats. The order of the
  // three calls is part of the fingerprint.
  const auto follow = [&](auto&& filter) {
    model.give(filter);
    for (int step = 0; step < 20; ++step) {
      filter.setAbsMex(float(step * step % 7) * 0.3f, makeVec({1, 0}));
      filter.mexsUpdate();
      track.insert(track.end(), filter.state().begin(), filter.state().end());
      filter.timeUpdate(0.04f * float(1 + step % 3));
      for (const kts_FloatVec& row : filter.covariance())
        track.insert(track.end(), row.begin(), row.end());
    }
  };
  follow(kst_KalmanReg());
  follow(kst_KalmanSeq());
  follow(kst_KalmanSRIF());
  expectBits("statistics kalman filters", track.data(), int64_t(track.size()));
}

template <class Filter>
class EachKalman : public testing::Test {};
using Filters = testing::Types<kst_KalmanReg, kst_KalmanSeq, kst_KalmanSRIF>;
TYPED_TEST_SUITE(EachKalman, Filters);

TYPED_TEST(EachKalman, OneMeasurement) {
  TypeParam filter;
  scalarModel(2).give(filter);
  filter.setAbsMex(4, makeVec({1}));
  filter.setAbsMex(100, makeVec({1}));  // one too many
  filter.mexsUpdate();
  // The gain is 2 / (2 + 2) = 0.5, so the measured 4 moves the state from 0 to 2 and the variance
  // from 2 to 1. The second measurement finds no room and has no effect.
  EXPECT_NEAR(filter.state()[0], 2, 1e-5);
  EXPECT_NEAR(filter.covariance()[0][0], 1, 1e-5);
}

TYPED_TEST(EachKalman, TakesANewNoiseBetweenUpdates) {
  TypeParam filter;
  scalarModel(2).give(filter);
  filter.setAbsMex(4, makeVec({1}));
  filter.mexsUpdate();
  filter.timeUpdate(1);  // now 2 with a variance of 2
  filter.setR(0, 0, 1);
  filter.setAbsMex(5, makeVec({1}));
  filter.mexsUpdate();
  // With the new noise the gain is 2 / (2 + 1), and 2 + 2 / 3 * (5 - 2) = 4. The old noise of 2
  // would give 3.5.
  EXPECT_NEAR(filter.state()[0], 4, 1e-5);
}

TYPED_TEST(EachKalman, DropsWhatDoesNotFitWithAWarning) {
  Warnings warnings;
  TypeParam filter;
  scalarModel(2).give(filter);
  // Two slopes for a system with one state: the measurement is dropped and its place stays free.
  filter.setAbsMex(100, makeVec({1, 1}));
  ASSERT_EQ(warnings.texts.size(), 1u);
  EXPECT_NE(warnings.texts[0].find("jacobian of measurement equation has wrong size"),
            std::string::npos);
  // Of two measurements the first is kept and the 100 is dropped, which leads to the same state of
  // 2 as a single measurement of 4.
  filter.setAbsMex(makeVec({4, 100}), makeMat({{1}, {1}}));
  ASSERT_EQ(warnings.texts.size(), 2u);
  EXPECT_NE(warnings.texts[1].find("exceed the max number 1"), std::string::npos);
  filter.mexsUpdate();
  EXPECT_NEAR(filter.state()[0], 2, 1e-5);
}

// An update with few measurements must not lose the noise of the others, neither here nor in a
// copy.
TYPED_TEST(EachKalman, ACopyGoesOnLikeItsSource) {
  TypeParam filter;
  Model model = scalarModel(2, 3);
  model.noise[2][2] = 0.5f;
  model.give(filter);
  filter.setAbsMex(4, makeVec({1}));
  filter.mexsUpdate();
  filter.timeUpdate(1);
  filter.setAbsMex(3, makeVec({2}));
  // Cloned while the 3 is still waiting for its update, so the copy must take over pending
  // measurements as well as the state and the full noise.
  const krt_TmplPtr<kbs_Object> clone = filter.clone();
  for (kst_Kalman* each : {static_cast<kst_Kalman*>(&filter), &kbs_as<kst_Kalman>(*clone)}) {
    each->setAbsMex(makeVec({5, 6}), makeMat({{1}, {1}}));
    each->mexsUpdate();
    // By hand: information 1 / (1 + 1), 4 / 2, 1 / 2, 1 / 0.5 with the values 2, 3 / 2, 5, 6.
    EXPECT_NEAR(each->state()[0], (0.5 * 2 + 2 * 1.5 + 0.5 * 5 + 2 * 6) / 5, 1e-5);
    EXPECT_NEAR(each->covariance()[0][0], 0.2, 1e-5);
  }
}

// The stream form holds the noise for the number of measurements last used, while the filter keeps
// the full matrix in memory. Setting the count back to 3 before writing brings all of it into the
// stream.
TEST(KalmanReg, WritesTheNoiseInUse) {
  kst_KalmanReg filter, back;
  scalarModel(2, 3).give(filter);
  readFrom(written(filter), back);
  EXPECT_EQ(back.maxMexCount(), 3);
  filter.setAbsMex(4, makeVec({1}));
  filter.mexsUpdate();
  readFrom(written(filter), back);
  EXPECT_EQ(back.maxMexCount(), 1);
  EXPECT_EQ(filter.maxMexCount(), 3);
  filter.setMexCount(3);
  readFrom(written(filter), back);
  EXPECT_EQ(back.maxMexCount(), 3);
}

TEST(KalmanReg, ControlMovesTheState) {
  Model model = scalarModel(2);
  model.control = makeMat({{3, -1}});
  kst_KalmanReg filter;
  model.give(filter);
  filter.setControl(makeVec({2, 1}));
  filter.timeUpdate(1);
  // The control adds 3 * 2 - 1 * 1 = 5 to a state of 0, and the variance grows as usual from 2 to
  // 3.
  EXPECT_EQ(filter.state()[0], 5);
  EXPECT_EQ(filter.covariance()[0][0], 3);
  EXPECT_FATAL(filter.setControl(makeVec({2})));

  // Another model, whose last step was as long.
  kst_KalmanReg other;
  model.processNoise = {makeMat({{4}})};
  model.give(other);
  other.timeUpdate(1);
  readFrom(written(other), filter);
  filter.timeUpdate(1);
  // Reading must discard the matrices evaluated for the previous model, although the step is 1
  // again: the old noise would give 2 + 1 = 3. The sum 2 + 4 also shows that the stream carries
  // the starting covariance, not the one that the other filter had reached.
  EXPECT_EQ(filter.covariance()[0][0], 6);
}

// Measurement functions that are not linear hand in their own prediction.
TEST(KalmanSRIF, MeasurementsAgainstAPrediction) {
  Model model = scalarModel(2);
  kst_KalmanSRIF linear, predicted;
  model.give(linear);
  // Changed only after the linear filter has read the model, because both share it.
  model.systemClass = 2;
  model.give(predicted);
  for (int step = 0; step < 3; ++step) {
    linear.setAbsMex(4, makeVec({1.5f}));
    predicted.setAbsMex(14, makeVec({1.5f}));  // what is measured is 10 + 1.5 x
    // Has to be set again for each update, from the state before it. The difference 14 - (10 + 1.5
    // x) equals 4 - 1.5 x, so both filters must agree.
    predicted.setPrediction(makeVec({10 + 1.5f * predicted.state()[0]}));
    linear.mexsUpdate();
    predicted.mexsUpdate();
    EXPECT_NEAR(predicted.state()[0], linear.state()[0], 1e-5);
    linear.timeUpdate(1);
    predicted.timeUpdate(1);
  }
}

TEST(KalmanSRIF, RepairsTheOrderOfUpdates) {
  Warnings warnings;
  kst_KalmanSRIF filter;
  scalarModel(2).give(filter);
  filter.timeUpdate(1);
  EXPECT_EQ(warnings.texts.size(), 0u);
  filter.timeUpdate(1);
  EXPECT_EQ(warnings.texts.size(), 1u);
  // The second time update in a row draws a warning but still takes effect: 2 + 1 + 1 = 4.
  EXPECT_NEAR(filter.covariance()[0][0], 4, 1e-5);
}

TEST(KalmanSeq, SkipsAMeasurementWithoutVariance) {
  Warnings warnings;
  kst_KalmanSeq filter;
  scalarModel(0).give(filter);
  // A slope of 0 and a noise of 0 give a predicted variance of 0, by which the gain would have to
  // be divided. This filter leaves the measurement out and warns, while kst_KalmanReg ends
  // fatally.
  filter.setAbsMex(4, makeVec({0}));
  filter.mexsUpdate();
  EXPECT_EQ(warnings.texts.size(), 1u);
  EXPECT_EQ(filter.state()[0], 0);
  filter.setR(0, 0, 2);
  // An element off the diagonal is refused with a warning, and the noise of 2 set before stays.
  filter.setR(0, 1, 2);
  EXPECT_EQ(warnings.texts.size(), 2u);
  filter.setAbsMex(4, makeVec({1}));
  filter.mexsUpdate();
  EXPECT_EQ(filter.state()[0], 2);
}

TEST(Kalman, StreamForm) {
  const std::string text =
      "kst_KalmanReg kst_Kalman version = 1.00\n"
      "system class =2\n"
      "init state cov =kts_FloatMat kts_FloatVecArr version = 1.00 \n"
      "size = 1 (\nkts_FloatVec size = 1 ( 2 ) )\n"
      "mex noise cov =kts_FloatMat kts_FloatVecArr version = 1.00 \n"
      "size = 1 (\nkts_FloatVec size = 1 ( 3 ) )\n"
      "control input =kts_FloatMat kts_FloatVecArr version = 1.00 \n"
      "size = 0 (\n )\n"
      "transCoeff[0][0] = kts_FloatVec size = 2 ( 1, 0.5 )\n"
      "procNoiseCovCoeff[0][0] = kts_FloatVec size = 1 ( 4 )\n"
      "dTE =                    0.5\n"
      "trans coeff order =      2\n"
      "proc noise coeff order = 1\n"
      "state pred coeff order = 7\n"
      "kst_KalmanReg version = 1.00\n";
  kst_KalmanReg filter;
  expectForm(text, filter);
  filter.timeUpdate(0.5f);  // evaluates the model though the step is the stored one
  // At a step of 0.5 the transition is 1 + 0.5 * 0.5 = 1.25, and the process noise is a constant
  // 4.
  EXPECT_EQ(filter.covariance()[0][0], 2 * 1.25f * 1.25f + 4);

  // In turn: an order that does not match the stored coefficients, a covariance that is not
  // square, a noise row that is empty, and an unknown version of the base class. The first match
  // is replaced, so the fragments must keep to the spacing of the text.
  const std::pair<const char*, const char*> damages[] = {
      {"coeff order =      2", "coeff order =      3"},
      {"size = 1 ( 2 )", "size = 2 ( 2, 2 )"},
      {"size = 1 ( 3 )", "size = 0 ( )"},
      {"version = 1.00\nsystem", "version = 1.01\nsystem"}};
  for (const auto& [from, to] : damages) {
    std::string damaged = text;
    damaged.replace(damaged.find(from), std::string(from).size(), to);
    EXPECT_FATAL(readFrom(damaged, filter)) << to;
  }
}

TEST(Kalman, FatalEnds) {
  const auto twoMeasurements = [](auto&& filter, float noise, float slope) {
    scalarModel(noise, 2).give(filter);
    filter.setAbsMex(makeVec({1, 1}), makeMat({{slope}, {slope}}));
    filter.mexsUpdate();
  };
  // Two equal measurements without noise give a matrix of equal elements, which has no inverse.
  EXPECT_FATAL(twoMeasurements(kst_KalmanReg(), 0, 1));
  EXPECT_FATAL(twoMeasurements(kst_KalmanSRIF(), 0, 1));
  kst_KalmanReg reg;
  scalarModel(0).give(reg);
  reg.setAbsMex(1, makeVec({0}));
  EXPECT_FATAL(reg.mexsUpdate());
  // The model allows one measurement, so a count of 2 and the element (0, 1) both lie outside its
  // noise matrix.
  EXPECT_FATAL(reg.setMexCount(2));
  EXPECT_FATAL(reg.setR(0, 1, 1));
  EXPECT_FATAL(reg.copy(kst_KalmanSeq()));
  Model noiseless = scalarModel(1);
  // A process noise of 0 cannot be inverted, and kst_KalmanSRIF does not go on without it.
  noiseless.processNoise = {makeMat({{0}})};
  kst_KalmanSRIF srif;
  noiseless.give(srif);
  EXPECT_FATAL(srif.timeUpdate(1));
}

}  // namespace
