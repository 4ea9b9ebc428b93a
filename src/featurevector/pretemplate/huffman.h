// A Huffman code of bytes that carries its own tree. For n bytes with m different values:
//
//   word     n                     the end when n = 0
//   byte     m - 1
//   byte     the value             only when m = 1, and then the end
//   2m - 2   children              two for each inner node, the root's first: a byte value, or the
//                                  number of another pair of children
//   bits     which are values      from the lowest bit up, filled up to a whole byte
//   bits     the codes             likewise
//   word     the sum of the bytes
//
// Input and output must be different arrays.
#pragma once

#include "kernel/basic/number_arrs.h"

void qpt_huffmanEncode(const kbs_ByteArr& in, kbs_ByteArr& out);

// A malformed stream is fatal. Six bytes can stand for any number of equal ones, so a caller who
// knows better says how many of them it takes.
void qpt_huffmanDecode(const kbs_ByteArr& in, kbs_ByteArr& out, int32_t maxEqualBytes = INT32_MAX);
