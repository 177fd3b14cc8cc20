/** Ends the program; what the server has to withdraw at its end it withdraws first. */
export function quit(): void {
  process.once("exit", () => {
    process.exitCode = 0;
  });
  if (!process.emit("SIGTERM", "SIGTERM")) process.exit();
}
