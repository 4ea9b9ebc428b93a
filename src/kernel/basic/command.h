// A command text, taken word by word. Words, numbers, quoted texts and runs of punctuation are
// tokens; "#" ends the command.
#pragma once

#include "kernel/basic/string.h"

class kbs_Command {
 public:
  explicit kbs_Command(const krt_String& text);

  kbs_String peekToken(int32_t n) const;  // 0 and 1: the next one; 2: the one after it
  kbs_String nextToken();                 // empty at the end
  const kbs_ClassId& classId() const;

 private:
  int32_t tokenEnd(int32_t start) const;
  int32_t skipBlanks(int32_t position) const;

  kbs_String text_;
  int32_t position_;
};
