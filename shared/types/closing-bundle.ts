/** The job list of a closing's bundle: the server writes it, the desktop runs it. */

export interface PostProcJob {
  cmd: "cp" | "print-pdf";
  title: string;
  /** A file of the bundle. */
  src: string;
  /** Below `head.dest`; ending with a separator it names a folder. */
  dest: string;
  /** The report page that prints `src`. */
  data?: { _print: string };
}

export interface PostProcScript {
  head: {
    jobUuid: string;
    title: string;
    /** Folder below the one that the user picks. */
    dest: string;
  };
  jobs: PostProcJob[];
}
