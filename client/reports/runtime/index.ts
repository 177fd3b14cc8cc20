/** What a form needs; a page takes of it what it names. */
export { defineForm, problem, separator } from "./form.ts";
export { html } from "./html.ts";
export { type Place, place } from "./place.ts";
