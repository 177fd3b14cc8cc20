const LIFETIME = 3_600_000;
const SWEEP = 300_000;

const entries = new Map<string, { value: unknown; until: number }>();
let sweeper: NodeJS.Timeout | undefined;

function sweep(): void {
  for (const [key, { until }] of entries) if (until <= Date.now()) entries.delete(key);
  if (entries.size > 0) return;
  clearInterval(sweeper);
  sweeper = undefined;
}

/**
 * What one plugin knows of a patient and others need, by birth number or patient code. An entry lives for an hour
 * after it was last written or read. Without a value it is read, null removes it.
 */
export function shareData(patientKey: string, value?: unknown): unknown {
  if (value === null) return entries.delete(patientKey);
  const known = entries.get(patientKey);
  if (value) entries.set(patientKey, { value, until: Date.now() + LIFETIME });
  else if (known) known.until = Date.now() + LIFETIME;
  sweeper ??= setInterval(sweep, SWEEP).unref();
  return value || known?.value;
}
