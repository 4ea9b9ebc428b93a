/*
 * Finds mirror partners by exchanging the sides in each left name and looking the new name up; a
 * name without a partner is passed over.
 */
#include "detector/node_pairing.h"

#include <cstring>
#include <set>

static bool contains(const krt_String& name, const char* part) {
  return std::strstr(name.c_str(), part) != nullptr;
}

static krt_String withSidesExchanged(krt_String name) {
  const char* const mark = "####";
  krt_require(!contains(name, mark));
  // The mark keeps the two replacements apart. Turning "Left" into "Right" directly would let the
  // next step turn it back.
  return name.replaceAll("Left", mark).replaceAll("Right", "Left").replaceAll(mark, "Right");
}

kbs_IntArr qde_pairLeftRightNodes(const kbs_IntAssoc& nodeIds) {
  kbs_IntArr pairs;
  std::set<int32_t> paired;
  for (int32_t i = 0; i < nodeIds.size(); ++i) {
    if (!contains(nodeIds.name(i), "Left")) continue;
    int32_t partnerId = 0;
    if (!nodeIds.find(withSidesExchanged(nodeIds.name(i)), partnerId)) continue;
    const int32_t id = nodeIds.id(i);
    if (paired.contains(id)) {
      krt_require(paired.contains(partnerId));
    } else {
      pairs.append(id).append(partnerId);
      paired.insert({id, partnerId});
    }
  }
  return pairs;
}
