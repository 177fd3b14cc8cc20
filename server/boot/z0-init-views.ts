/** Nothing to do: views are built when the databases open. The step keeps its place in the order. */
export default async function (): Promise<void> {}
