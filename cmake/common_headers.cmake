# With PRECOMPILE, the standard library's headers are compiled once for all folders, and those of the test framework once
# for all tests. The sources still name what they include; -DPRECOMPILE=OFF checks that.

set(common_headers <algorithm> <array> <atomic> <chrono> <cstdint> <filesystem> <functional> <map> <memory> <mutex>
                   <optional> <random> <set> <span> <string> <string_view> <thread> <utility> <vector>)

function(_add_precompiled name)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/generated/${name}.cpp)
  target_precompile_headers(${name} PRIVATE ${ARGN})
endfunction()

# Called once, before the first folder.
function(add_common_headers)
  if(PRECOMPILE)
    _add_precompiled(precompiled_sources ${common_headers})
    if(BUILD_TESTING)
      _add_precompiled(precompiled_tests ${common_headers} <gtest/gtest.h> <gmock/gmock.h>)
      target_link_libraries(precompiled_tests PRIVATE GTest::gmock)
    endif()
  endif()
endfunction()

function(use_common_headers target headers)
  if(PRECOMPILE)
    target_precompile_headers(${target} REUSE_FROM ${headers})
  endif()
endfunction()
