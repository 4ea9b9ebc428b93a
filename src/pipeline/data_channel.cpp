#include "pipeline/data_channel.h"

#include "kernel/runtime/object_class.h"

KBS_CLASS(kpi_DataChannel, kpi_Module);

kpi_DataChannel& kpi_DataChannel::operator=(const kpi_DataChannel& other) {
  if (this == &other) return *this;
  clear();
  setMaxBufferSize(other.maxBufferSize());
  for (const kpi_CommonDCR& record : other.stored_) in(record);
  kpi_Module::operator=(other);
  return *this;
}

void kpi_DataChannel::setMaxBufferSize(int32_t size) {
  if (size == capacity_) return;
  stored_.clear();
  capacity_ = std::max(size, 0);
}

void kpi_DataChannel::clear() {
  kpi_Module::clear();
  setMaxBufferSize(0);
  suppressCopy = false;
}

void kpi_DataChannel::inProcess() {
  if (isFull()) return;
  kpi_CommonDCR& record = stored_.emplace_back();
  if (suppressCopy) {
    record = record_;
    record_.clear();  // the queue alone holds the items now
  } else {
    record.deepCopy(record_);
  }
}

void kpi_DataChannel::outProcess() {
  output_.setApproved(false);
  if (isEmpty()) return;
  output_ = stored_.front();
  output_.setApproved(true);
  stored_.pop_front();
}

void kpi_DataChannel::fields(kbs_FieldIo& io) {
  int32_t capacity = maxBufferSize();
  int32_t count = bufferSize();
  bool suppress = suppressCopy;
  io("max buffer size = ", capacity);
  io("buffer size =     ", count);
  io("suppress copy =   ", suppress);
  if (io.writing()) {
    for (const kpi_CommonDCR& record : stored_) record.write(io.out());
    return;
  }
  krt_require(count >= 0);
  clearBuffer();
  setMaxBufferSize(capacity);
  suppressCopy = true;  // nobody else holds the items that are read here
  for (int32_t i = 0; i < count; ++i) {
    kpi_CommonDCR record;
    record.read(io.in());
    in(record);
  }
  suppressCopy = suppress;
}
