// Streams that pass everything on to another one, their target.
#pragma once

#include "kernel/runtime/in_stream.h"
#include "kernel/runtime/out_stream.h"

class ksm_ProxyInStream : public ksm_InStream {
 public:
  krt_TmplPtr<ksm_InStream> target;  // any use without one is fatal
  using ksm_InStream::operator=;
  ksm_ProxyInStream& operator=(const ksm_ProxyInStream& other) {  // each keeps its target
    copySettings(other);
    return *this;
  }

  uint64_t readBytes(void* buffer, uint64_t size) override { return to().readBytes(buffer, size); }
  uint64_t peekBytes(void* buffer, uint64_t size) override { return to().peekBytes(buffer, size); }
  bool isOpen() const override { return target && target->isOpen(); }
  int64_t seek(int64_t offset, int whence) override { return to().seek(offset, whence); }
  int64_t tell() const override { return to().tell(); }
  int64_t bytesLeft() override { return to().bytesLeft(); }

 protected:
  bool atEnd() override { return to().eof(); }
  int getAtEdge() override { return to().get(); }
  int peekAtEdge() override { return to().peek(); }
  void ungetAtEdge() override { to().unget(); }

 private:
  ksm_InStream& to() const {
    krt_require(bool(target));
    return *target;
  }
};

class ksm_ProxyOutStream : public ksm_OutStream {
 public:
  krt_TmplPtr<ksm_OutStream> target;

  ksm_ProxyOutStream& operator=(const ksm_ProxyOutStream& other) {  // shares the target
    target = other.target;
    return *this;
  }

  void flush() override { to().flush(); }
  bool put(char c) override { return to().put(c); }
  uint64_t writeBytes(const void* buffer, uint64_t size) override {
    return to().writeBytes(buffer, size);
  }
  bool isOpen() const override { return to().isOpen(); }
  const char* fileName() const override { return to().fileName(); }
  const char* directoryName() const override { return to().directoryName(); }
  int64_t seek(int64_t offset, int whence) override { return to().seek(offset, whence); }
  int64_t tell() const override { return to().tell(); }

 private:
  ksm_OutStream& to() const {
    krt_require(bool(target));
    return *target;
  }
};
