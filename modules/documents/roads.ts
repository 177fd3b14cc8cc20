/**
 * A drive that has gone keeps each call waiting, and the system works on a few at a time only: when all of them wait
 * for the drive, nothing else can read a file. So each road has one.
 */
function road(): <Result>(work: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };
}

/** For short calls alone, so that whoever asks for a path needn't wait until a thousand scans are counted. */
export const reading = road();
export const storing = road();
