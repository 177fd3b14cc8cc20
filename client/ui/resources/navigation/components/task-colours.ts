/** Overall state of the plugins' work, and of each task. */
export const taskColours = { green: "#4caf50", yellow: "#ffb300", red: "#d32f2f" } as const;
