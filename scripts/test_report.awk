# Reads ctest's log of all shards. Prints the output of each test that failed, then the names of
# those that failed or were skipped, and how many there were. Fails when none ran.

function fail(what) {
  printf "--- %s\n%s\n", what, output
  names = names "failed:  " what "\n"
  ++failed
  isExplained = 1
}

/^[0-9]+\/[0-9]+ Test: / { shard = $3; running = output = ""; isExplained = 0; next }
/\[ RUN      \] / { running = $NF; output = ""; next }
running != "" && index($0, "[       OK ] " running) { ++passed; running = output = ""; next }
running != "" && index($0, "[  FAILED  ] " running) { fail(running); running = output = ""; next }
running != "" && index($0, "[  SKIPPED ] " running) {
  count = split(output, lines, "\n")
  while (count > 1 && lines[count] == "") --count
  names = names "skipped: " running " (" lines[count] ")\n"
  ++skipped
  running = output = ""
  next
}
/^Test Failed\.$/ {
  if (running != "") fail(running ", which ended " shard " or ran out of time; the tests after it didn't run")
  else if (!isExplained) fail(shard ", outside of its tests")
  next
}
{ output = output $0 "\n" }

END {
  printf "%s%d tests passed, %d failed, %d skipped; by shards:\n", names, passed, failed, skipped
  exit (passed + failed + skipped == 0)
}
