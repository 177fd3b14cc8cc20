/** The patient ends the agreement with this doctor. */
import { agreementStyles, doctorWithPlace, withdrawal } from "../runtime/care-agreement.ts";
import { defineForm, html } from "../runtime/index.ts";

defineForm({
  flow: true,
  css: agreementStyles,
  needs: ["xkp", "dekurz neobsahuje odstúpenie od dohody o poskytovaní zdravotnej starostlivosti"],
  sheets({ data }, rec) {
    // Read once, because the date is used twice: in the sentence on the sheet and as the last
    // argument of the withdrawal. The doctor being left is the current user's own, taken from the
    // same data.
    const until = rec.first("xkp", "").markup("date");
    return [
      withdrawal(
        data,
        "Odstúpenie od dohody o poskytovaní zdravotnej starostlivosti",
        html`<p>s poskytovateľom zdravotnej starostlivosti: ${doctorWithPlace(data)}
          dátum odstúpenia: <b>${until}</b></p>`,
        until,
      ),
    ];
  },
});
