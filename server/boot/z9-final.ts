/** Nothing to do: marks the end of the boot. */
export default async function (): Promise<void> {}
