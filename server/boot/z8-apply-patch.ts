/**
 * Needs the databases, the seeded practice and `qzLastBundleUpdate`.
 * Provides a database brought up to this version. There is no earlier version yet whose data would need a change.
 */
export default async function (): Promise<void> {}
