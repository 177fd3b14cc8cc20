/*
 * Builds a heading and one section for each laboratory in the identity's config, with its switch,
 * login and the date under which results are imported. The stored password is not read here, so
 * its field starts empty.
 */
import { FieldLabel } from "../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import type { IdentityInfo } from "../../reducers/current-user.ts";
import { choice, password, text, yesNo } from "./fields.ts";

const dates = [
  { id: "dateTaken", label: "odberu" },
  { id: "dateReceived", label: "dodania výsledku" },
];

/** Where results are fetched from; a doctor without such a laboratory has no section. */
export function laboratories(identity: string, config: NonNullable<IdentityInfo["config"]>): Section[] {
  // The key of a laboratory becomes part of the section code: "medirex" of identity "I" gives
  // "Ilab-sync_medirex".
  const all = Object.entries((config["lab-sync"] ?? {}) as { [key: string]: { [name: string]: unknown } });
  // Otherwise the heading would stand there with nothing under it.
  if (all.length === 0) return [];
  return [
    new Section(`${identity}lab-sync_title`, "Synchronizácia laboratórnych výsledkov"),
    ...all.map(
      ([key, { enable, user, useDate }]) =>
        new Section(`${identity}lab-sync_${key}`, "", "", [
          new FieldLabel("label", `Nastavenia pre ${escapeHtml(key)}:`),
          yesNo("enable", "používať", enable, 0),
          text("user", "Užívateľ", user),
          password("pass", "Heslo"),
          choice("useDate", "Importuj s datumom", dates, useDate, "dateTaken"),
        ]),
    ),
  ];
}
