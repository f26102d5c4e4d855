# Reads ctest's log and prints, for each failed test, the command that runs it alone.
function alone(name) { printf "  %s %s'%s'\n", program, option, name; named = 1 }

/^Command: / {
  split($0, words, "\"")
  program = words[2]; sub(/.*\/build\//, "build/", program)
  suite = words[4]
  option = sub(/.*=/, "", suite) ? "--gtest_filter=" : ""
  named = 0; test = ""
}
/^\[=+\] Running / { left = $3 }
sub(/.*\[ RUN      \] /, "") { test = $0; left-- }
/\[       OK \] |\[  SKIPPED \] / { test = "" }
/\[  FAILED  \] .* ms\)$/ { alone(test); test = "" }
/<end of output>$/ && test {
  alone(test)
  if (left) printf "    ended its process: %d more of %s never ran\n", left, suite
}
/^Test Failed\.$/ && !named { alone(suite) }  # a leak, or a suite's failed setup
