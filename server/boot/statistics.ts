/** Provides `statistics`: the practice's numbers, made by a process of its own. */
import type { ServerApp } from "../../lib/application.ts";
import { StatisticsProcess } from "../statistics.ts";

export default function (app: ServerApp): void {
  app.set("statistics", new StatisticsProcess(app));
}
