/** The colours of the plugins' work as a whole, and of each task. */
export const taskSignals = { green: "signal-0", yellow: "signal-5", red: "signal-10" } as const;
