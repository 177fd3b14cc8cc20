import { writeXml } from "../../../lib/xml.ts";

/** What the national system says in place of an answer. */
export class Refusal extends Error {
  readonly code: string;
  constructor(code: string, text: string, detail = "") {
    const said = [["kodChyby", code] as const, ["nazov", text] as const, ["detail", detail] as const];
    super(said.map(([name, value]) => (value ? writeXml([name, value]) : "")).join(""));
    this.code = code;
  }
}
