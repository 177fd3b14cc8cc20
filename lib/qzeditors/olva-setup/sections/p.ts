/*
 * Builds a note section with rich text, a reminder time, a priority and the day it was dealt with,
 * and gives its history entries two actions for changing that last state.
 */
import { FieldDate, FieldDateTime, FieldHtml, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionPoznamka extends Section {
  constructor() {
    super("p", "Poznámka", "", [
      new FieldHtml("text", "", "text poznámky"),
      new FieldDateTime("at", "upozorňovať od").ahead(),
      new FieldList("priority", "dôležité", "", [
        { id: 0, label: "bežne" },
        { id: 10, label: "stredne" },
        { id: 20, label: "veľmi" },
      ]).setDefault(0),
      new FieldDate("done", "vybavené dňa").ofOneCase(),
    ]);
    // The first action needs no input. The second opens a dialog whose field name "value" must
    // match the key that payload destructures.
    this.setHistoryActions([
      { label: "vybavené/nevybavené", action: "createCbAlterSectionPToggleDone" },
      {
        label: "vybavené ku dňu",
        action: "createCbAlterSectionPSet",
        dialog: {
          view: "simple-date-form",
          fields: [{ name: "value", label: "Dátum" }],
          // A cleared date becomes false, so confirming the dialog empty sends done: false rather
          // than an empty value.
          payload: ({ value }) => ({ done: value || false }),
        },
      },
    ]);
  }
}
