// The lossless coder of grey pictures, on plain buffers.
//
// A picture is cut into blocks of 4 x 4 pixels, row by row; those at the right and lower edges are
// smaller. A block is stored as
//   1 byte   b: the number of bits of (largest - smallest pixel)
//   1 byte   the smallest pixel
//   P*b bits the P pixels minus the smallest, row by row, highest bit first, padded with 0 bits
#pragma once

#include "kernel/basic/tmpl_arr.h"

void kim_encodeBlocks(const uint8_t* pixels, int32_t width, int32_t height,
                      krt_TmplArr<uint8_t>& code);
// Fatal when the code is damaged or ends before the last pixel.
void kim_decodeBlocks(const krt_TmplArr<uint8_t>& code, uint8_t* pixels, int32_t width,
                      int32_t height);
