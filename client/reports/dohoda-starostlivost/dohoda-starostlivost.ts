/** The agreement by which a patient chooses his doctor. */
import { agreementStyles, doctorWithPlace, gap, insuredRows } from "../runtime/care-agreement.ts";
import { day, defineForm, html } from "../runtime/index.ts";
import css from "./dohoda-starostlivost.css?inline";

// The form's own styles follow the shared ones, so at equal weight its rules win.
defineForm({
  flow: true,
  css: agreementStyles + css,
  needs: ["kp", "dekurz neobsahuje sekciu Kapitacia"],
  sheets({ data }, rec) {
    // This section supplies both the day from which the agreement holds and the previous doctor.
    // The day of signing is a different one: it comes from the time of the record.
    const capitation = rec.first("kp", "");
    // The patient's half names the doctor through the shared helper, while the doctor's half below
    // prints the two codes from here. The patient's signature gets an empty gap to be filled by
    // hand.
    const { identity } = data.u;
    return [
      html`<h1 class="capitals">dohoda o poskytovaní zdravotnej starostlivosti</h1>
        <br>
        <p>Kód poisťovne: <b>${data.p.billTo}</b></p>
        <h1>POISTENEC</h1>
        ${insuredRows(data)}
        <p>Uzatváram dohodu o poskytovaní zdravotnej starostlivosti s ${doctorWithPlace(data)}
          od dátumu: <b>${capitation.markup("date")}</b></p>
        <p>Mojim predchádzajúcim lekárom bol <b>${capitation.markup("prev_lekar")}</b>. Vyhlasujem na svoju česť,
          že nemám súbežne uzavretú žiadnu dohodu s iným lekárom.</p>
        <div class="signed">
          <p>Dátum: ${gap(day(data.s.time))}</p>
          <p>Podpis poistenca (zákonného zástupcu): ${gap()}</p>
        </div>
        <div class="signed doctor">
          <h1>LEKÁR</h1>
          <p>Akceptujem návrh poistenca na uzavretie dohody o poskytovaní zdravotnej starostlivosti.</p>
          <p>Kód lekára<br><b>${identity.code}</b></p>
          <p>Kód ambulancie<br><b>${identity.pzs.code}</b></p>
          <p>Dátum, podpis a pečiatka lekára</p>
        </div>`,
    ];
  },
});
