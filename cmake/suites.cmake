# ctest reads this when it starts, with `program`, `root` and `scratch` set. A new process costs as much as many a test:
# so it runs up to so many of a suite, and the processes run side by side.
set(most 8)

execute_process(COMMAND ${program} --gtest_list_tests --gtest_filter=* WORKING_DIRECTORY ${root}
  OUTPUT_VARIABLE lines COMMAND_ERROR_IS_FATAL ANY)
string(REGEX REPLACE " *[][;#][^\n]*" "" lines "${lines}")
string(REPLACE "\n" ";" lines "${lines}")
set(suites)
foreach(line ${lines})
  if(line MATCHES "^([^ ]+)\\.$")
    set(suite ${CMAKE_MATCH_1})
    list(APPEND suites ${suite})
    set(tests_${suite} 0)
  elseif(line MATCHES "^  ")
    math(EXPR tests_${suite} "${tests_${suite}} + 1")
  endif()
endforeach()

foreach(suite ${suites})
  math(EXPR parts "(${tests_${suite}} + ${most} - 1) / ${most}")
  math(EXPR last "${parts} - 1")
  foreach(part RANGE ${last})
    set(name ${suite})
    if(part)
      set(name "${suite} ${part}")
    endif()
    add_test("${name}" ${program} --gtest_filter=${suite}.*)
    set_tests_properties("${name}" PROPERTIES WORKING_DIRECTORY ${root} TIMEOUT 1800 COST ${tests_${suite}}
      ENVIRONMENT "GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${part};TEST_TMPDIR=${scratch}")
  endforeach()
endforeach()
