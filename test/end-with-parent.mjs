// Loaded into every server that a test starts. It ends with the test's process, also when that one was killed or had
// given up waiting before the server was up: then the parent is another one from the start, so the test's id came along.
const test = Number(new URL(import.meta.url).searchParams.get("test"));
const parent = process.ppid;
const isThere = () => {
  try {
    return process.kill(test, 0);
  } catch {
    return false;
  }
};
setInterval(() => {
  if (process.ppid !== parent || !isThere()) process.exit(1);
}, 500).unref();
