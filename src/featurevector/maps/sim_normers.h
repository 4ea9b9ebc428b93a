// Normalisers shift or scale the scores of one probe against many cues, so that the scores of
// different probes or relators become comparable.
#pragma once

#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"

class qfs_SimNormer : public kbs_ObjectImpl<qfs_SimNormer, kbs_Object> {
 public:
  bool operator==(const kbs_Object& other) const override;  // any other normaliser

  qfs_SimNormer& assign(const qfs_SimNormer& other) {  // the copy of the actual class
    copy(other);
    return *this;
  }
  // Keeps the size. Scores that give nothing to go by, such as none or only zeros, stay unchanged.
  virtual void normalize(kbs_FloatArr& scores) const = 0;
};

class qfs_DummySimNormer : public kbs_ObjectImpl<qfs_DummySimNormer, qfs_SimNormer> {
 public:
  void normalize(kbs_FloatArr&) const override {}
  void fields(kbs_FieldIo& io);
};

// Halves the differences and moves the mean to 0.5.
class qfs_AvgSimNormer : public kbs_ObjectImpl<qfs_AvgSimNormer, qfs_SimNormer> {
 public:
  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};

// The same with the mean of the best quarter.
class qfs_MaxQSimNormer : public kbs_ObjectImpl<qfs_MaxQSimNormer, qfs_SimNormer> {
 public:
  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};

class qfs_L1SimNormer : public kbs_ObjectImpl<qfs_L1SimNormer, qfs_SimNormer> {
 public:
  float factor = 0.25f;  // what the mean absolute score becomes

  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};

class qfs_L2SimNormer : public kbs_ObjectImpl<qfs_L2SimNormer, qfs_SimNormer> {
 public:
  float factor = 0.25f;  // what the root mean square becomes

  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};

class qfs_StdDevSimNormer : public kbs_ObjectImpl<qfs_StdDevSimNormer, qfs_SimNormer> {
 public:
  float factor = 0.1f;  // what the standard deviation becomes; the mean is scaled along

  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};

class qfs_SimNormerArr : public kbs_ObjectImpl<qfs_SimNormerArr, qfs_SimNormer> {
 public:
  kbs_ObjectArr arr;  // normalisers, applied one after another

  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};

// Normalises only the scores from `minSim` to below `maxSim`, as if that window were 0 to 1.
class qfs_WindowSimNormer : public kbs_ObjectImpl<qfs_WindowSimNormer, qfs_SimNormer> {
 public:
  float minSim = 0;
  float maxSim = 1;
  kbs_ObjectRef simNormer;  // may be empty

  void normalize(kbs_FloatArr& scores) const override;
  void fields(kbs_FieldIo& io);
};
