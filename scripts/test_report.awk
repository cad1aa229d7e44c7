# Reads ctest's log of all shards. Prints the output of each test that failed, then the names of
# those that failed or were skipped, and how many there were. Fails when none ran.

function fail(what,    i) {
  print "--- " what
  for (i = 1; i <= count; ++i) print output[i]
  names = names "failed:  " what "\n"
  ++failed
  isExplained = 1
}

function begin(test) { running = test; count = 0 }

/^[0-9]+\/[0-9]+ Test: / { shard = $3; isExplained = 0; begin(""); next }
/\[ RUN      \] / { begin($NF); next }
running != "" && index($0, "[       OK ] " running) { ++passed; begin(""); next }
running != "" && index($0, "[  FAILED  ] " running) { fail(running); begin(""); next }
running != "" && index($0, "[  SKIPPED ] " running) {
  while (count > 1 && output[count] == "") --count
  names = names "skipped: " running " (" output[count] ")\n"
  ++skipped
  begin("")
  next
}
/^Test Failed\.$/ {
  if (running != "") fail(running ", which ended " shard " or ran out of time; the tests after it didn't run")
  else if (!isExplained) fail(shard ", outside of its tests")
  next
}
{ output[++count] = $0 }

END {
  printf "%s%d tests passed, %d failed, %d skipped; by shards:\n", names, passed, failed, skipped
  exit (passed + failed + skipped == 0)
}
