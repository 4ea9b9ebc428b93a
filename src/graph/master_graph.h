// The built-in face graph, as the text from which a kgp_SpatialGraph reads itself.
#pragma once

extern const char kgp_masterGraphText[];
