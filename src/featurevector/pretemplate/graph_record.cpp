/*
 * Packs a graph without edges into one flat record of 32-bit words and run-length codes it, and
 * turns such code back into a graph. Encoder and decoder go through matrix, coordinates, ids and
 * groups in the same loops, so the order of the loops is the format and must change in both
 * together.
 */
#include "featurevector/pretemplate/graph_record.h"

#include "featurevector/pretemplate/coded_bytes.h"
#include "featurevector/pretemplate/run_length.h"
#include "kernel/runtime/convert.h"

namespace {

using Mat = kts_Float3DMat;
constexpr float Mat::*matrixElements[] = {&Mat::m00, &Mat::m01, &Mat::m02, &Mat::m10, &Mat::m11,
                                          &Mat::m12, &Mat::m20, &Mat::m21, &Mat::m22};
constexpr float kts_Float3DVec::*coordinates[] = {&kts_Float3DVec::x, &kts_Float3DVec::y,
                                                  &kts_Float3DVec::z};
constexpr float matrixUnit = 65536;
constexpr float positionUnit = 256;
constexpr uint32_t groupOfAllNodes = 0x80000000;
constexpr int32_t wordSize = 4;

// Nine matrix elements, and for each node three coordinates, an id and a group. Two nodes give 19
// values and a record of 4 * (1 + 19) = 80 bytes.
int64_t valueCount(int32_t nodes) { return 9 + 5 * int64_t(nodes); }
int64_t recordSize(int32_t nodes) { return wordSize * (1 + valueCount(nodes)); }

}  // namespace

kbs_ByteArr qpt_encodeGraph(const kgp_SpatialGraph& graph) {
  const int32_t nodes = graph.nodeCount();
  krt_require(graph.edgeCount() == 0 && nodes <= qpt_MAX_NODES);
  kbs_ByteArr record(int32_t(recordSize(nodes)));
  qpt_putOffsetWord(nodes, record.data(), 1);
  uint8_t* next = record.data() + wordSize;
  // The four bytes of a value lie valueCount(nodes) apart, so moving on by one byte leads to the
  // next value.
  const auto put = [&](int32_t value) {
    qpt_putOffsetWord(value, next++, int32_t(valueCount(nodes)));
  };

  for (const auto element : matrixElements)
    put(krt_roundToInt32(matrixUnit * graph.principalMat.*element));
  for (const auto coordinate : coordinates)
    for (int32_t i = 0; i < nodes; ++i)
      put(krt_toInt32(positionUnit * graph.node(i).position.*coordinate));
  for (int32_t i = 0; i < nodes; ++i) put(graph.node(i).id);
  for (int32_t i = 0; i < nodes; ++i)
    put(int32_t(graph.node(i).groupBitField.word & ~groupOfAllNodes));

  kbs_ByteArr coded;
  qpt_runLengthEncode(record, coded);
  return coded;
}

kgp_SpatialGraph qpt_decodeGraph(const kbs_ByteArr& in) {
  // Runs may make the record 85 times as long as its code.
  krt_require(qpt_ByteReader(qpt_bytesOf(in)).count() <= recordSize(qpt_MAX_NODES));
  kbs_ByteArr record;
  qpt_runLengthDecode(in, record);
  const int32_t nodes = qpt_ByteReader(qpt_bytesOf(record)).offsetWord();
  // The sizes are compared in 64 bits, so a huge number of nodes can't wrap round to a match.
  // After this no get() reads past the record.
  krt_require(nodes >= 0 && record.size() == recordSize(nodes));
  const uint8_t* next = record.data() + wordSize;
  const auto get = [&] { return qpt_getOffsetWord(next++, int32_t(valueCount(nodes))); };

  kgp_SpatialGraph graph;
  graph.resetNodes(nodes);
  for (const auto element : matrixElements) graph.principalMat.*element = float(get()) / matrixUnit;
  for (const auto coordinate : coordinates)
    for (int32_t i = 0; i < nodes; ++i)
      graph.node(i).position.*coordinate = float(get()) / positionUnit;
  for (int32_t i = 0; i < nodes; ++i) graph.node(i).id = get();
  // Bit 31 is set for every node here, whatever it was before coding.
  for (int32_t i = 0; i < nodes; ++i)
    graph.node(i).groupBitField = uint32_t(get()) | groupOfAllNodes;
  return graph;
}
