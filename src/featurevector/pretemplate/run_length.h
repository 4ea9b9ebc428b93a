// A run-length code of bytes:
//
//   word     the number of bytes
//   byte     the escape byte, which is the rarest one
//   tokens   any other byte for itself; or the escape byte, length - 1 and the byte of a run
//   word     the sum of the bytes
//
// Input and output must be different arrays.
#pragma once

#include "kernel/basic/number_arrs.h"

void qpt_runLengthEncode(const kbs_ByteArr& in, kbs_ByteArr& out);
void qpt_runLengthDecode(const kbs_ByteArr& in, kbs_ByteArr& out);  // a malformed stream is fatal
