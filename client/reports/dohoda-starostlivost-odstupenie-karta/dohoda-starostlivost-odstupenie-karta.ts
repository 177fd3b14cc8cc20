/** The patient ends the agreement with his former doctor, who is to hand his documentation over to the new one. */
import { agreementStyles, withdrawal } from "../runtime/care-agreement.ts";
import { practiceAddress } from "../runtime/format.ts";
import { day, defineForm, html } from "../runtime/index.ts";

defineForm({
  page: [210, 297],
  margin: 10,
  flow: true,
  css: agreementStyles,
  needs: ["kp", "dekurz neobsahuje sekciu Kapitácia ukončená"],
  sheets({ data }, rec) {
    const { name, pzs } = data.u.identity;
    return [
      withdrawal(
        data,
        "Odstúpenie od dohody a žiadosť o kartu",
        html`<p>s poskytovateľom zdravotnej starostlivosti: <b>${rec.first("kp", "").markup("prev_lekar")}</b>
            dátum odstúpenia: <b>${day(data.s.time)}</b></p>
          <p>Zároveň žiadam doterajšieho poskytovateľa, aby moju zdravotnú dokumentáciu odovzdal môjmu novému lekárovi:
            <b>${name}</b>, <b>${pzs.name}</b>, <b>${practiceAddress(pzs)}</b></p>`,
      ),
    ];
  },
});
