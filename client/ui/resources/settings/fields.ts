/** The fields of which settings are made, each with what is stored now. */
import {
  Field,
  FieldList,
  FieldPassword,
  FieldSwitchLogical,
  OPEN_ALWAYS,
} from "../../../../lib/qzeditors/fields/index.ts";
import { textToValue } from "../../../../shared/html-text.ts";

export interface Choice {
  id: string | number;
  label: string;
}

export const text = (name: string, label: string, stored: unknown): Field =>
  new Field(name, label).setDefault(textToValue(stored));

/** Never filled in: the server keeps what it has when the field stays empty. */
export const password = (name: string, label: string): Field =>
  new FieldPassword(name, label, "Prázdne pole nechá doterajšie heslo");

export function yesNo(name: string, label: string, stored: unknown, ifAbsent: 0 | 1): Field {
  const isAbsent = stored === undefined || stored === null || stored === "";
  const help = "<kbd>medzera</kbd> alebo dvojklik prepne áno a nie";
  return new FieldSwitchLogical(name, label, help).setDefault(isAbsent ? ifAbsent : Number(stored) ? 1 : 0);
}

/** Opens by itself, as nobody can type into it. What is stored stays, also when the list no longer has it: it is offered as one more entry. */
export function choice(
  name: string,
  label: string,
  choices: readonly Choice[],
  stored: unknown,
  ifAbsent: string | number,
): FieldList {
  const find = (id: unknown) => choices.find((item) => String(item.id) === String(id));
  const unlisted = stored && !find(stored) ? [{ id: String(stored), label: String(stored) }] : [];
  const chosen = unlisted[0] ?? find(stored) ?? { id: ifAbsent };
  return new FieldList(name, label, "", [...choices, ...unlisted])
    .setDefault(chosen.id)
    .setAutoOpen(OPEN_ALWAYS);
}
