/*
 * Builds the eight anamnesis sections through one helper, so they share an HTML field named "text"
 * and the same carry-over from earlier visits. Keywords fall back to the description, and extra
 * fields follow the text.
 */
import { type Field, FieldBool, FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/** Carried on from visit to visit until the doctor changes it. */
const anamneza = (
  code: string,
  title: string,
  description: string,
  keywords = description,
  more: Field[] = [],
) =>
  new Section(code, title, description, [new FieldHtml("text"), ...more])
    .once()
    .useLastValue()
    .searchKeywords(keywords);

/**
 * The age limits, 65 for women and 55 for men, stand in the help text; the answer itself is a
 * plain yes or no.
 */
const familyHeartDisease = () =>
  new FieldBool(
    "kvo",
    "KV ochorenie v blízkej rodine",
    'zadajte "áno" ak v bolo blízkej rodine diagnostikované predčasné KVO u žien pred dovršením 65r alebo u mužov pred dovršením 55r',
  );

/**
 * "ra" repeats its description as keywords only to reach the parameter for extra fields.
 */
export const anamnezy = () => [
  anamneza("pa", "PA", "rozhovor s pacientom", "Priama anamnéza"),
  anamneza("ra", "RA", "Rodinná anamnéza", "Rodinná anamnéza", [familyHeartDisease()]),
  anamneza("oa", "OA", "Osobná anamnéza"),
  anamneza("la", "LA", "Lieková anamnéza"),
  anamneza("aa", "AA", "Alergologická anamnéza", "Alergologická anamnéza alergicka"),
  anamneza("sa", "SA", "Sociálna anamnéza"),
  anamneza("ga", "GA", "Gynekologická anamnéza"),
  anamneza("da", "DA", "Doplnková anamnéza"),
];
