#include "detector/node_pairing.h"

#include <cstring>

static bool contains(const krt_String& name, const char* part) {
  return std::strstr(name.c_str(), part) != nullptr;
}

static krt_String withSidesExchanged(krt_String name) {
  const char* const mark = "####";
  krt_require(!contains(name, mark));
  return name.replaceAll("Left", mark).replaceAll("Right", "Left").replaceAll(mark, "Right");
}

kbs_IntArr qde_pairLeftRightNodes(const kbs_IntAssoc& nodeIds) {
  kbs_IntArr pairs;
  for (int32_t i = 0; i < nodeIds.size(); ++i) {
    if (!contains(nodeIds.name(i), "Left")) continue;
    int32_t partnerId = 0;
    if (!nodeIds.find(withSidesExchanged(nodeIds.name(i)), partnerId)) continue;
    if (pairs.contains(nodeIds.id(i)))
      krt_require(pairs.contains(partnerId));
    else
      pairs.append(nodeIds.id(i)).append(partnerId);
  }
  return pairs;
}
