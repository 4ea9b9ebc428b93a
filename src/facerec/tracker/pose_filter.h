// Filters that smooth the landmarks of a face over time. Times are in seconds.
#pragma once

#include <array>
#include <numbers>
#include <optional>

#include "graph/spatial_graph.h"
#include "kernel/basic/object_ref.h"
#include "kernel/basic/scratch.h"

class qtr_ScalarFilter;

class qtr_Filter : public kbs_ObjectImpl<qtr_Filter, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other filter

  virtual void reset() {}  // forgets the frames so far
  // Both return the confidence of `out`.
  virtual float filter(float conf, double time, const kgp_SpatialGraph& in,
                       kgp_SpatialGraph& out) = 0;
  virtual float predict(double time, kgp_SpatialGraph& out) = 0;
  virtual void setSmoothness(float /*value*/) {}
};

// One frame of a tracked face. The filtered graph replaces `graph` when their similarity is above
// the threshold. When it isn't, or the face is lost, the filter is reset instead.
void qtr_smoothGraph(qtr_Filter& filter, float conf, double time, float similarityThreshold,
                     kgp_SpatialGraph& graph);

// What the two rigid filters share. They fit a reference graph to the landmarks, smooth each
// parameter of the fit, and put the reference graph there. Landmarks that give no pose pass
// unchanged and reset the filter.
class qtr_PoseFilter : public qtr_Filter {
 public:
  kbs_ObjectRef refGraph;  // a kgp_SpatialGraph
  // Each is a qtr_ScalarFilter, or empty for a parameter that isn't smoothed.
  kbs_ObjectRef xFilter;
  kbs_ObjectRef yFilter;
  kbs_ObjectRef scaleFilter;  // sees the logarithm
  kbs_ObjectRef rollFilter;
  float smoothness = 1;  // multiplies the noise of the measurements

  void reset() override { state_->resetPending = true; }
  float filter(float conf, double time, const kgp_SpatialGraph& in, kgp_SpatialGraph& out) override;
  // After a reset there is nothing to go by: the result is 0, and `out` lies around the origin.
  float predict(double time, kgp_SpatialGraph& out) override;
  void setSmoothness(float value) override;  // resets

 protected:
  enum Parameter { X, Y, LOG_SCALE, TILT, PAN, ROLL, PARAMETER_COUNT };
  using Pose = std::array<float, PARAMETER_COUNT>;
  using ScalarFilters = std::array<qtr_ScalarFilter*, PARAMETER_COUNT>;

  virtual ScalarFilters scalarFilters() const;  // here: none for tilt and pan
  virtual float fullTurn() const = 0;           // in the unit of the roll
  virtual std::optional<Pose> measure(const kgp_SpatialGraph& reference,
                                      const kgp_SpatialGraph& graph) const = 0;
  virtual kts_Float3DMat matrixOf(const Pose& pose) const = 0;
  virtual void place(const kgp_SpatialGraph& reference, const Pose& pose,
                     kgp_SpatialGraph& out) const;

  void referenceFields(kbs_FieldIo& io);

 private:
  const kgp_SpatialGraph& centredReference() const;

  struct State {
    bool resetPending = true;
    double time = 0;
    float conf = 0;
    Pose pose = {};
    kgp_SpatialGraph reference;
  };
  kbs_Scratch<State> state_;
};

// Follows the head in space, with angles in degrees. It needs four nodes in common that don't lie
// in one plane; other landmarks pass unsmoothed.
class qtr_RigidFilter : public kbs_ObjectImpl<qtr_RigidFilter, qtr_PoseFilter> {
 public:
  kbs_ObjectRef panFilter;
  kbs_ObjectRef tiltFilter;

  void fields(kbs_FieldIo& io);

 protected:
  ScalarFilters scalarFilters() const override;
  float fullTurn() const override { return 360; }
  std::optional<Pose> measure(const kgp_SpatialGraph& reference,
                              const kgp_SpatialGraph& graph) const override;
  kts_Float3DMat matrixOf(const Pose& pose) const override;
};

// Follows the face in the plane of the picture, with the roll in radians. The head keeps the tilt
// and the pan that it was measured with.
class qtr_RigidPlanarFilter : public kbs_ObjectImpl<qtr_RigidPlanarFilter, qtr_PoseFilter> {
 public:
  void fields(kbs_FieldIo& io);

 protected:
  float fullTurn() const override { return 2 * std::numbers::pi_v<float>; }
  std::optional<Pose> measure(const kgp_SpatialGraph& reference,
                              const kgp_SpatialGraph& graph) const override;
  kts_Float3DMat matrixOf(const Pose& pose) const override;
  void place(const kgp_SpatialGraph& reference, const Pose& pose,
             kgp_SpatialGraph& out) const override;
};
