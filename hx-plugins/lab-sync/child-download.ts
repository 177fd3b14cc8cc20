/** The download of one laboratory's files, as a process of its own. */
import { logFromChildProcess } from "../../lib/child-process-log.ts";
import { workInChild } from "./children.ts";
import { type DownloadOrder, download } from "./download/download.ts";

workInChild<DownloadOrder>((order) => download(order, logFromChildProcess));
