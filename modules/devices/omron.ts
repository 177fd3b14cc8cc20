/** What the reader program of the blood-pressure meter prints. */
export interface Measurement {
  sys: number;
  diast: number;
  pulse: number;
  time: Date;
}

const line =
  /^\s*(\d{2})\/(\d{2})\/(\d{4}) (\d{2}):(\d{2}):(\d{2})\s*SYS:\s*(\d+)\s*DIA:\s*(\d+)\s*PULSE:\s*(\d+)\s*$/;

/** The last measurement; nothing when the meter holds none. */
export function lastMeasurement(output: string): Measurement | undefined {
  const found = output.split(/\r?\n/).flatMap((text) => {
    const parts = line.exec(text);
    return parts ? [parts.slice(1).map(Number)] : [];
  });
  const last = found.at(-1) as [number, number, number, number, number, number, number, number, number];
  if (!last) return undefined;
  const [day, month, year, hours, minutes, seconds, sys, diast, pulse] = last;
  return { sys, diast, pulse, time: new Date(year, month - 1, day, hours, minutes, seconds) };
}
