// Loaded into every server that a test starts. It ends with the test's process, also when that one was killed or had
// given up waiting before the server was up.
const parent = process.ppid;
setInterval(() => {
  if (process.ppid !== parent) process.exit(1);
}, 500).unref();
