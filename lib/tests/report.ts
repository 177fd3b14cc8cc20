/*
 * Turns parts of a record into cells of the report. Cells are HTML, so stored text is escaped here
 * and the tags around it are added afterwards.
 */
import { escapeHtml } from "../../shared/html-text.ts";
import { toDate } from "../../shared/time-helper.ts";
import { formatDateTime } from "../qzeditors/date-time.ts";
import type { StoredHr } from "./types.ts";

/** "05.03.2026 08:10:00" */
export function timeText(value: unknown): string {
  const date = toDate(value as string);
  // A time that can't be read gives an empty cell.
  if (Number.isNaN(date.getTime())) return "";
  // The seconds go into the pattern as digits, 5 as "05".
  return formatDateTime(date, `DD.MM.YYYY HH:mm:${String(date.getSeconds()).padStart(2, "0")}`);
}

/**
 * Without ts, or with an empty one, time is shown.
 */
export const timestamp = ({ ts, time }: StoredHr): string => timeText(ts || time);

export function recordSummary(record: StoredHr): string {
  const { code, u, billTo, summary } = record;
  const [user, insurer, title] = [u, billTo, summary].map(escapeHtml);
  return `${timestamp(record)}| code:${escapeHtml(code)}\n  u:${user},zp:${insurer},title:${title}`;
}

export const codeAndId = ({ code, _id }: StoredHr): string => `${escapeHtml(code)}<br/>${escapeHtml(_id)}`;

export const jsonCell = (value: unknown): string =>
  `<pre>${escapeHtml(JSON.stringify(value, null, 2))}</pre>`;
