/** What the clock says when no time is given, later by so many milliseconds. Its text runs in processes and pages. */
function shiftDate(by: number): void {
  const { now: realNow } = Date;
  const now = () => realNow() + by;
  Date.now = now;
  globalThis.Date = new Proxy(Date, {
    apply: (RealDate) => String(new RealDate(now())),
    construct: (RealDate, given, called) =>
      Reflect.construct(RealDate, given.length ? given : [now()], called),
  });
}

/** All processes that this one starts, and the pages of `browser.ts`, begin on that day, "2027-11-03 10:00". */
export function tryDay(today: string): void {
  const shift = new Date(today).getTime() - Date.now();
  if (Number.isNaN(shift)) throw new Error(`OLVA_TODAY="${today}" is no day`);
  const script = `(${shiftDate})(${shift})`;
  process.env["OLVA_DAY_SCRIPT"] = script;
  const { NODE_OPTIONS: others = "" } = process.env;
  process.env["NODE_OPTIONS"] = `${others} --import=data:text/javascript,${encodeURIComponent(script)}`;
}
