// The interface of every landmark graph.
#pragma once

#include "kernel/runtime/object_impl.h"

class kgr_Graphics;
class kts_Int2DVec;
class kts_IntRect;

class kgp_Graph : public kbs_ObjectImpl<kgp_Graph, kbs_Object> {
 public:
  void clear() override;  // fatal unless the class defines it
  virtual kgp_Graph& assign(const kgp_Graph& other);

  virtual const kbs_ClassId& nodeClass() const = 0;
  virtual int32_t typeCode() const { return 102; }
  virtual int32_t nodeCount() const = 0;
  virtual int32_t edgeCount() const = 0;

  // At an offset, or scaled into a box. Fatal for a graph without positions.
  virtual void paint(const kgr_Graphics& target, int32_t x, int32_t y) const;
  virtual void paint(const kgr_Graphics& target, const kts_Int2DVec& offset) const;
  virtual void paint(const kgr_Graphics& target, int32_t x, int32_t y, int32_t width,
                     int32_t height) const;
  virtual void paint(const kgr_Graphics& target, const kts_IntRect& box) const;

  krt_TmplPtr<kbs_Object> linkedObj;  // shared by copies, never stored or compared
};
