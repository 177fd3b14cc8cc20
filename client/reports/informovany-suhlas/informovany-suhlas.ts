/** The patient's consent to what the doctor proposes, with the reasons. */

import { cells, confirmation, consentStyles, consentTitle, declaration } from "../runtime/consent.ts";
import { practiceAddress } from "../runtime/format.ts";
import { day, defineForm, html } from "../runtime/index.ts";

/**
 * Both rows of cells use these widths, with an empty middle cell as a gap, so that the birth date
 * stands under the practice's address.
 */
const thirds = "40% 20% 40%";

defineForm({
  flow: true,
  css: consentStyles,
  needs: ["t-informovany-suhlas", "dekurz neobsahuje žiadny informovaný súhlas"],
  sheets({ data: { p, u } }, rec) {
    const consent = rec.first("t-informovany-suhlas", "");
    const { pzs } = u.identity;
    const name = html`<b>${p.firstName} ${p.lastName}</b>`;
    // Gives one div for each section of the code, provided the consent's switch is "1": with
    // "incVD" on and two "vd" sections there are two under the diagnoses. With the switch off the
    // result is false, and the sections are not looked up. The types do not tie the two arguments
    // together, so the caller must pair them: "incVD" with "vd", "incPV" with "plv", "incR" with
    // "r".
    const list = (isWanted: "incVD" | "incPV" | "incR", code: "vd" | "plv" | "r") =>
      consent.choice(isWanted) === "1" &&
      rec.all(code, "").map((section) => html`<div><b>${section.markup("id")}</b></div>`);
    return [
      html`${cells(thirds, [html`<b>${pzs.name}</b>`, "", html`<b>${practiceAddress(pzs)}</b>`])}
        ${consentTitle}
        <p>Meno, priezvisko a dátum narodenia osoby, ktorej sa má poskytnúť zdravotná starostlivosť:</p>
        ${cells(thirds, [name, "", html`<b>${day(p.birthDate)}</b>`])}
        <div>
          Na základe vyšetrenia uvedenej osoby a vzhľadom na nové ťažkosti alebo nové príznaky ochorenia bola stanovená
          táto diagnóza (boli stanovené tieto diagnózy), prípadne aj predoperačná diagnóza*
          <div><b>${consent.markup("dovod")}</b></div>
          ${list("incVD", "vd")}
        </div>
        <div>
          Navrhovaný (plánovaný) diagnosticko-liečebný postup, prip.navrhovaný výkon (nap.chirurgický,endoskopický,iný)*
          <div><b>${consent.markup("postup")}</b></div>
          ${list("incPV", "plv")}
          ${list("incR", "r")}
        </div>
        <div>
          ${declaration(name)}, a svoju anamnézu dopĺňam takto:
          <div><b>${consent.markup("doplnok")}</b></div>
        </div>
        ${confirmation()}
        <p>* vyplní vyšetrujúci lekár v&nbsp;slovenskom jazyku<br>** nehodiace preškrtnúť</p>`,
    ];
  },
});
