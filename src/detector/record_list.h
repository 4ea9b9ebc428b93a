// The stream form of the lists of detections and of tracks.
#pragma once

#include "kernel/basic/field_io.h"
#include "kernel/basic/tmpl_arr.h"

template <class Record>
void qde_listFields(kbs_FieldIo& io, krt_TmplArr<Record>& records) {
  constexpr uint64_t leastRecordBytes = 16;
  io.bareVersion(100);
  io.label("size = ");
  if (io.reading())
    records.setSize(io.in().readCount(leastRecordBytes));
  else
    io.out().writeI32(records.size());
  io.lineEnd();
  for (Record& record : records) {
    io.value(record);
    io.lineEnd();
  }
}
