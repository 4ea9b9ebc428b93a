// Puts relators and cues to work, each with a partner that suits its sample.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "cue/bits/bit_img_cue.h"
#include "cue/bits/bit_img_relator.h"
#include "cue/cluster/clustering.h"
#include "cue/cue_image.h"
#include "cue/id_cue.h"
#include "cue/relator.h"
#include "image/byte_image.h"
#include "kernel/basic/float_arr.h"
#include "kernel/basic/object_arr.h"
#include "kernel/runtime/mem_in_stream.h"
#include "support/make_graph.h"
#include "support/model_text.h"

inline kim_ByteImage stripes(int32_t width, int32_t height) {
  kim_ByteImage image(width, height);
  // The values wrap at 256, which gives sharp edges: along the top row, x = 6 has 222 and x = 7
  // has 259 - 256 = 3. Nothing is random, so equal sizes give equal pictures.
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) image(x, y) = uint8_t(x * 37 + y * y);
  return image;
}

// The sizes have to agree: 2 cues with 1 level and 2 directions make the 4 values of the array. Of
// the two closing brackets at the end, the first belongs to the text and the second ends the raw
// string.
inline const std::string jetsText = R"(kgc_APhHomCueArr kgc_APhHomCueArr version = 1.00
  gabor param = kgc_GaborParam kgc_GaborParam version = 1.00
  levels = 1 directions = 2 maximum = 1.5 factor = 0.5 sigma = 6 precision = 2
  number of cues = 2 cue data: kbs_AbsPhaseArr size = 4
  ( 1 exp( 0.5PI i ) , 2 exp( 0PI i ) , 3 exp( 0.25PI i ) , 2 exp( -0.5PI i ) ))";

inline krt_TmplPtr<kbs_Object> bitImageCue() {
  const auto cue = krt_new<qfh_BitImgCue>();
  cue->binarize(stripes(128, 128), 2);
  // The node ids 0, 1 and 45 are the same as in the graph that useCue gives its relator, so the
  // two graphs can be matched.
  cue->refGraph.object = makeGraph({{0, 40, 50}, {1, 90, 50}, {45, 64, 90}}).clone();
  return cue;
}

// Picks the cue by the class name of the relator. Each text below has to be consistent in itself,
// since it goes through the ordinary reader.
inline krt_TmplPtr<kbs_Object> cueFor(const kbs_Object& relator) {
  // The vector has length 1, as 0.36 + 0.64 = 1.
  const std::string floats = "kvc_FloatCue 1.00 vec = kts_FloatVec size = 2 ( 0.6, 0.8 ) ";
  // 3 values of 6 bits are 18 bits, which is why the array has 2 shorts. The text ends with the
  // blank before the final bracket, so that further text can follow it directly; the same holds
  // for bits.
  const std::string compact = R"(kvc_CompactCue 1.02 format id = 4 fermi center = 0
    fermi factor = 20 size = 3 bits = 6 inv norm = 0.001 data arr = kbs_ShortArr size = 2 ( 51, 2 ) )";
  const std::string bits = R"(qfh_BitVecArrCue 1.00 size = 2 sub size = 20 block size = 1
    fermi center = 0.5 fermi factor = 4 wgt arr = kbs_FloatArr size = 2 ( 0.25, 0.75 )
    data = kbs_IntArr size = 2 ( 5, 1000 ) )";
  // 16 values of 4 bits are 64 bits, the 2 words of data.
  const std::string quantised = R"(qqc_Cue 1.00 size = 16 bits = 4 pack size = 8
    data = kbs_IntArr size = 2 ( 1, 2 ) format id = 3 inv norm = 0.5 image stamp = 4)";
  // Opens an array of two objects, whose texts have to follow at once.
  const std::string two = "cue arr = kbs_ObjectArr size = 2 ";

  const std::string_view name = relator.classId().name;
  if (name.starts_with("qfh_BitImg")) return bitImageCue();
  if (name.starts_with("qfh_BitVecArr")) return objectFrom(bits).object;
  if (name.starts_with("qfh_Twin"))
    return objectFrom("qfh_TwinCue 1.00 cue 1 ref = " + bits + "cue 2 ref = " + compact).object;
  if (name == "qfr_FusedRelator")
    return objectFrom("qfr_FusedCue 1.00 " + two + bits + compact).object;
  if (name == "qfr_GroupRelator")
    return objectFrom("qfr_GroupCue 1.00 " + two + floats + floats).object;
  if (name.starts_with("qfs_")) return objectFrom(floats).object;
  if (name.starts_with("kgc_DispCueArr")) return objectFrom(jetsText).object;
  // A relator that no line above has picked gets the compact cue, so one that needs another kind
  // must be added before this line.
  return objectFrom(name == "qqc_Relator" ? quantised : compact).object;
}

inline kbs_ObjectArr galleryOf(const krt_TmplPtr<kbs_Object>& cue) {
  kbs_ObjectArr gallery;
  gallery.setSize(3);
  // The three entries are set from one pointer, so the gallery holds the same cue three times.
  for (int32_t i = 0; i < gallery.size(); ++i) gallery[i].object = cue;
  return gallery;
}

// The size is counted in 32-bit words, not in bytes. The buffer has exactly the size the cue asks
// for, so that a sanitizer sees a cue that writes more than it announced.
inline std::vector<uint32_t> templateOf(const kvc_Cue& cue) {
  std::vector<uint32_t> words(size_t(cue.memSize()));
  cue.memWrite(words.data(), int32_t(words.size()));
  return words;
}

// Relates a cue to itself one to one, then in groups, then as templates. Clusterer and cluster
// relator are optional: a relator may return null for either.
inline void useRelator(const kvc_Relator& relator) {
  const krt_TmplPtr<kbs_Object> object = cueFor(relator);
  const auto& cue = kbs_as<kvc_Cue>(*object);
  relator.relate(cue, cue);

  const kbs_ObjectArr gallery = galleryOf(object);
  if (kvc_Clusterer* clusterer = relator.clusterer()) {
    // One label for each cue of the gallery; the size is set before the call.
    kbs_IntArr labels(gallery.size());
    clusterer->createClusters(gallery, relator, labels, 0.5f, 2);
  }
  if (kvc_ClusterRelator* clusterRelator = relator.clusterRelator())
    clusterRelator->compareClusters(relator, gallery, gallery);

  // These cues have no template, and these relators take none.
  const std::string_view name = relator.classId().name;
  // Compares by prefix, so an entry covers a whole family of relators. A relator whose cue cannot
  // write a template has to return here, before templateOf.
  for (const char* prefix : {"qfh_BitImg", "qfh_TwinCue", "qfr_Group", "qfs_", "kgc_Disp"})
    if (name.starts_with(prefix)) return;
  const std::vector<uint32_t> words = templateOf(cue);
  relator.relateMem(words.data(), int32_t(words.size()), words.data(), int32_t(words.size()));
}

inline void useArrRelator(const kvc_ArrRelator& relator) {
  const krt_TmplPtr<kbs_Object> cue = cueFor(relator);
  kbs_FloatArr scores;
  relator.relateArr(kbs_as<kvc_Cue>(*cue), galleryOf(cue), scores);
}

// Uses the cue by itself as far as possible, with itself as the partner. The first three classes
// are picked by name and just write their template.
inline void useCue(const kvc_Cue& cue) {
  const std::string_view name = cue.classId().name;
  if (name == "qqc_Cue" || name == "kgc_APhCompactCueArr" || name == "kgc_APhReducedCueArr") {
    templateOf(cue);
  } else if (auto* image = kbs_maybe<kvc_CueImage>(&cue)) {
    image->cueAt(1, 0);
  } else if (kbs_maybe<qfh_BitImgCue>(&cue)) {
    // This cue is compared through a relator set up by hand. Its settings and graph must be in
    // place before relate, and the nodes lie within the patch of 16 pixels.
    qfh_BitImgRelator relator;
    relator.patchWidth = 16;
    relator.searchWidth = 4;
    relator.refGraph.object = makeGraph({{0, 4, 5}, {1, 12, 5}, {45, 8, 13}}).clone();
    relator.patchBit = -1;
    relator.cols = 3;
    relator.relate(cue, cue);
  } else if (auto* idCue = kbs_maybe<kvc_IdCue>(&cue)) {
    // The partner is the cue held inside, not the wrapper around it.
    idCue->similarity(idCue->cue.as<kvc_Cue>());
  } else {
    cue.similarity(cue);
  }
}
