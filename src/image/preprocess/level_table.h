// Replaces grey levels by those of a table, many at a time where the processor can.
#pragma once

#include <cstdint>

// `out` may be `in`.
void kim_lookUpLevels(const uint8_t (&table)[256], const uint8_t* in, uint8_t* out, int64_t count);
