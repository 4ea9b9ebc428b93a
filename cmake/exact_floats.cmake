# Results must be the same bits on every machine. These options come after those of a parent project
# or a toolchain, and so overrule them.

# Nobody reads errno after a square root, and without it such loops can use the vector registers.
add_compile_options(-fno-fast-math -ffp-contract=off -fno-math-errno)
# Linked with -ffast-math, a library makes the whole process flush tiny numbers to zero.
add_link_options(-fno-fast-math -fno-unsafe-math-optimizations)
string(TOUPPER "CMAKE_CXX_FLAGS_${CMAKE_BUILD_TYPE}" build_type_flags)
foreach(flags CMAKE_CXX_FLAGS ${build_type_flags})
  string(REPLACE "-Ofast" "-O3" ${flags} "${${flags}}")  # no later option undoes this one
endforeach()

# The x87 registers would round differently.
include(CheckCXXSymbolExists)
check_cxx_symbol_exists(__i386__ "" IDREL_X86_32)
if(IDREL_X86_32)
  add_compile_options(-msse2 -mfpmath=sse)
endif()
