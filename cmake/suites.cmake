# Adds the tests of `program` when ctest starts. `root` and `scratch` are set before.
# Starting a process takes as long as a short test, so each runs up to `most` tests of a suite.
set(most 16)

# ctest starts the longest tests first, by the times of earlier runs. New ones get an estimated COST below.
set(measured)
if(EXISTS ${scratch}../Testing/Temporary/CTestCostData.txt)
  file(READ ${scratch}../Testing/Temporary/CTestCostData.txt measured)
endif()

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
  set(cost ${tests_${suite}})
  if(suite MATCHES "ContentBuilder|EveryMode|DanceSkill|Journey|InSong|Tutorials|Playing")
    math(EXPR cost "${cost} * 10")
  endif()
  foreach(part RANGE ${last})
    set(name ${suite})
    if(part)
      set(name "${suite}.${part}") # no space: ctest could not read its saved times
    endif()
    add_test("${name}" ${program} --gtest_filter=${suite}.*)
    string(FIND "\n${measured}" "\n${name} " known)
    if(known EQUAL -1)
      set_tests_properties("${name}" PROPERTIES COST ${cost})
    endif()
    set_tests_properties("${name}" PROPERTIES WORKING_DIRECTORY ${root} TIMEOUT 1800
      ENVIRONMENT "GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${part};TEST_TMPDIR=${scratch}")
  endforeach()
endforeach()
