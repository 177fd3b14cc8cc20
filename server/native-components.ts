/** Loads each compiled component once: one that does not fit this computer ends the start with its own error. */
export async function checkNativeComponents(): Promise<void> {
  if (process.env["OLVA_SKIP_LIB_TEST"]) return;
  const { default: Database } = await import("better-sqlite3");
  new Database(":memory:").close();
  await import("leveldown");
}
