/** What the papers on an agreement with a doctor have in common; their style is `agreementStyles`. */
import { buildAddress, patientNumber, practiceAddress } from "./format.ts";
import { html, type Insertable, type Markup } from "./html.ts";
import type { PageJob } from "./page.ts";
import { entries, filled } from "./pieces.ts";

export { default as agreementStyles } from "./care-agreement.css?inline";

/** The insured patient, on dotted lines. */
export const insuredRows = ({ p }: PageJob["data"], ...more: (readonly [string, Insertable])[]): Markup =>
  entries(
    "30mm",
    [
      ["Rodné číslo:", patientNumber(p)],
      ["Poistenec:", html`${p.firstName} ${p.lastName}`],
      ["Adresa:", buildAddress(p)],
      ...more,
    ],
    "dotted",
  );

export const doctorWithPlace = ({ u: { identity } }: PageJob["data"]): Markup =>
  html`<b>${identity.name}</b>, č. tel. <b>${identity.pzs.tel}</b>
    s miestom výkonu <b>${practiceAddress(identity.pzs)}</b>`;

/** A short line after its text. */
export const gap = (value?: Insertable): Markup => filled(value, "100px");

/** The patient leaves a doctor. `from` says whom, and what else he wants; `received` is when the doctor got it. */
export const withdrawal = (
  data: PageJob["data"],
  title: string,
  from: Insertable,
  received?: Insertable,
): Markup =>
  html`<h1 class="capitals">${title}</h1>
    <br>
    <p>Dole podpísaná/podpísaný:</p>
    ${insuredRows(data, ["Kód ZP:", data.p.billTo])}
    <p>v zmysle § 12 zákona č. 576/2004 Z. z. o zdravotnej starostlivosti, službách súvisiacich s poskytovaním
      zdravotnej starostlivosti a o zmene a doplnení niektorých zákonov v znení neskorších predpisov,</p>
    <h1 class="capitals">odstupujem</h1>
    <p>týmto od dohody o poskytovaní zdravotnej starostlivosti uzatvorenej dňa: ${gap()}</p>
    ${from}
    <div class="signed">
      <br><br>
      <p>vlastnoručný podpis poistenca ${gap()}</p>
      <br>
      <p>Odstúpenie od dohody prevzal dňa: ${gap(received)}</p>
      <br>
      <footer><div class="sign"><div>vlastnoručný podpis a pečiatka doterajšieho poskytovateľa</div></div></footer>
    </div>`;
