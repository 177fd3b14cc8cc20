/** Functions whose text runs in each process, or in a page: they know nothing of this module. */
import type * as Files from "node:fs";

/** What the clock says when no time is given, later by so many milliseconds. */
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

/** Files have their times from the real clock. */
function shiftFiles(by: number, fs: typeof Files): void {
  const { statSync, utimesSync, promises } = fs;
  const { stat, utimes } = promises;
  const later = <Stats>(stats: Stats): Stats => {
    const times = stats as { [name: string]: unknown };
    for (const name of ["atime", "mtime", "ctime", "birthtime"]) {
      const time = times?.[`${name}Ms`];
      if (typeof time === "number")
        Object.assign(times, { [`${name}Ms`]: time + by, [name]: new Date(Math.round(time + by)) });
    }
    return stats;
  };
  const earlier = (time: unknown) => new Date((typeof time === "number" ? time * 1000 : Number(time)) - by);
  Object.assign(fs, {
    statSync: (...given: Parameters<typeof statSync>) => later(statSync(...given)),
    utimesSync: (path: string, ...times: unknown[]) => utimesSync(path, earlier(times[0]), earlier(times[1])),
  });
  Object.assign(promises, {
    stat: async (...given: Parameters<typeof stat>) => later(await stat(...given)),
    utimes: (path: string, ...times: unknown[]) => utimes(path, earlier(times[0]), earlier(times[1])),
  });
}

/** All processes that this one starts, and the pages of `browser.ts`, begin on that day, "2027-11-03 10:00". */
export function tryDay(today: string): void {
  const shift = new Date(today).getTime() - Date.now();
  if (Number.isNaN(shift)) throw new Error(`OLVA_TODAY="${today}" is no day`);
  const inPages = `(${shiftDate})(${shift});`;
  const inProcesses = `import fs from "node:fs";
    import { syncBuiltinESMExports } from "node:module";
    ${inPages}
    (${shiftFiles})(${shift}, fs);
    syncBuiltinESMExports();`;
  process.env["OLVA_DAY_SCRIPT"] = inPages;
  const { NODE_OPTIONS: others = "" } = process.env;
  process.env["NODE_OPTIONS"] = `${others} --import=data:text/javascript,${encodeURIComponent(inProcesses)}`;
}
