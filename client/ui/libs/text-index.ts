import MiniSearch from "minisearch";
import { removeAccents } from "../../../shared/remove-accents.ts";

/** A full-text index in memory. It keeps references and words, the latter in lower case and without diacritics. */
export type TextIndex = MiniSearch<{ _id: string }>;

export const foldText = (text: unknown): string => removeAccents(String(text ?? "")).toLowerCase();

export const newTextIndex = (fields: string[]): TextIndex =>
  new MiniSearch({
    idField: "_id",
    fields,
    extractField: (document, name) => {
      const value = (document as { [field: string]: unknown })[name];
      return name === "_id" ? String(value) : foldText(value);
    },
  });

/** In place of what the index holds under that id. */
export const putText = (index: TextIndex, document: { _id: string }): void => {
  if (index.has(document._id)) index.replace(document);
  else index.add(document);
};

export const removeText = (index: TextIndex, id: string): void => {
  if (index.has(id)) index.discard(id);
};

/** Ids of the documents with a word that begins like one of the text, the best first. */
export const findTexts = (
  index: TextIndex,
  text: string,
  boost: { [field: string]: number } = {},
): string[] =>
  index.search(foldText(text), { prefix: true, combineWith: "OR", boost }).map(({ id }) => id as string);
