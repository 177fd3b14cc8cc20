/** The patient ends the agreement with his former doctor, who is to hand his documentation over to the new one. */
import { agreementStyles, withdrawal } from "../runtime/care-agreement.ts";
import { practiceAddress } from "../runtime/format.ts";
import { defineForm, html } from "../runtime/index.ts";
import { filled } from "../runtime/pieces.ts";

defineForm({
  flow: true,
  css: agreementStyles,
  needs: ["kp", "dekurz neobsahuje sekciu Kapitácia ukončená"],
  sheets({ data }, rec) {
    // The doctor and practice of the current user are the new ones here, to whom the documentation
    // is to go.
    const { name, pzs } = data.u.identity;
    const kp = rec.first("kp", "");
    // The plain text decides whether a former doctor is recorded, and the markup is what gets
    // printed. Without one, an empty field of 60% width takes the place of the name.
    const former = kp.text("prev_lekar") ? html`<b>${kp.markup("prev_lekar")}</b>` : filled("", "60%");
    return [
      withdrawal(
        data,
        "Odstúpenie od dohody a žiadosť o kartu",
        html`<p>s poskytovateľom zdravotnej starostlivosti: ${former}
            dátum odstúpenia: <b>${kp.markup("date")}</b></p>
          <p>Zároveň žiadam doterajšieho poskytovateľa, aby moju zdravotnú dokumentáciu odovzdal môjmu novému lekárovi:
            <b>${name}</b>, <b>${pzs.name}</b>, <b>${practiceAddress(pzs)}</b></p>`,
      ),
    ];
  },
});
