// A queue of records: `in` stores a copy of the record, `out` hands back the oldest one. What comes
// in when the queue is full is dropped; what comes out of an empty one is not approved.
#pragma once

#include <deque>

#include "pipeline/module.h"

class kpi_DataChannel : public kbs_ObjectImpl<kpi_DataChannel, kpi_Module> {
 public:
  kpi_DataChannel() = default;
  kpi_DataChannel(const kpi_DataChannel& other) : kpi_DataChannel() { *this = other; }
  // Puts the other channel's records in, so those are copied that this one would store.
  kpi_DataChannel& operator=(const kpi_DataChannel& other);

  bool suppressCopy = false;  // stores the caller's own items

  virtual int32_t maxBufferSize() const { return capacity_; }  // 0 in a new channel
  virtual int32_t bufferSize() const { return int32_t(stored_.size()); }
  virtual bool isFull() const { return bufferSize() == maxBufferSize(); }
  virtual bool isEmpty() const { return stored_.empty(); }
  virtual void setMaxBufferSize(int32_t size);  // a new size drops what is stored
  virtual void clearBuffer() { stored_.clear(); }

  kpi_CommonDCR& dcr() override { return output_; }
  bool approved() override { return !isEmpty(); }
  int32_t moduleKind() const override { return kpi_DATA_CONTAINER; }
  void clear() override;

  void fields(kbs_FieldIo& io);

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  std::deque<kpi_CommonDCR> stored_;  // the oldest first
  int32_t capacity_ = 0;
  kpi_CommonDCR output_;
};
