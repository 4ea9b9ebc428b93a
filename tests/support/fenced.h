// Words between two pages that may not be touched: whoever reads beyond them crashes.
#pragma once

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

// A copy whose last word, or first, is the last, or first, that may be read.
class Fenced {
 public:
  Fenced(const std::vector<uint32_t>& form, bool atEnd) {
    const size_t page = size_t(::sysconf(_SC_PAGESIZE));
    const size_t bytes = form.size() * 4;
    const size_t inner = std::max<size_t>(1, (bytes + page - 1) / page) * page;
    size_ = inner + 2 * page;
    memory_ =
        static_cast<char*>(::mmap(nullptr, size_, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    if (memory_ == MAP_FAILED || ::mprotect(memory_ + page, inner, PROT_READ | PROT_WRITE) != 0)
      std::abort();
    words = reinterpret_cast<uint32_t*>(memory_ + page + (atEnd ? inner - bytes : 0));
    std::copy(form.begin(), form.end(), words);
  }
  ~Fenced() { ::munmap(memory_, size_); }
  Fenced(const Fenced&) = delete;

  uint32_t* words;

 private:
  char* memory_;
  size_t size_;
};
