/** The finding that the patient takes along: letterhead, record, stamp. */
import { analyzePatientCode, codeForVisit } from "../../../shared/clever-utils.ts";
import { lvToText } from "../../../shared/dekurz-to-text.ts";
import { withoutReplaced } from "../../../shared/lab-results.ts";
import { olvaToNcziId } from "../../../shared/luhn-calc.ts";
import { timeSlovak } from "../../../shared/time-helper.ts";
import type { PrintUser, RecordPrintOptions } from "../../../shared/types/print.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { qzGetPhone } from "../runtime/format.ts";
import { cleanMarkup } from "../runtime/html.ts";
import { day, defineForm, diagnosisCodes, html, isOn, signature } from "../runtime/index.ts";
import {
  codeList,
  consent,
  hiddenSections,
  nameOnFurtherPages,
  recordBody,
  recordStyles,
} from "../runtime/record-print.ts";
import css from "./nalez.css?inline";
import { qrCode } from "./qr-code.ts";

/**
 * Every value except the phone comes from `pzs`. The empty default lets a user without identity or
 * without `pzs` through, because reading fields of an empty object gives undefined instead of
 * throwing. The comma and label before the phone are inside its own condition, so they go when it
 * is missing.
 */
function letterhead(u: PrintUser) {
  const { pzs = {} } = u.identity ?? {};
  const phone = qzGetPhone(u);
  return html`<div class="letterhead">
    ${pzs.name}, ${pzs.street}, ${pzs.zip}&nbsp; ${pzs.city}
    <small>
      kód poskytovateľa: <b>${pzs.code}</b>&nbsp; kód odborného zástupcu: <b>${pzs.odborny_zastupca_kod}</b><br>
      ${pzs.name_short && `${pzs.name_short},`} IČO:&nbsp;<b>${pzs.ico}</b>${
        phone && html`, tel:&nbsp;<b>${phone}</b>`
      }
    </small>
  </div>`;
}

// The shared record styles come first, so that a rule in nalez.css wins over one of equal weight.
defineForm<RecordPrintOptions>({
  flow: true,
  css: recordStyles + css,
  copies: true,
  ownAutoprint: true,
  sheets({ data }, rec) {
    const { p, s, u, hideSekcie, informovanySuhlas, vzor } = data;
    // One list decides for the whole paper: through `isSeen` for diagnoses and results, and
    // directly in `recordBody`. A section hidden in one place is thus hidden in the others.
    const hidden = hiddenSections(hideSekcie, s.data);
    const isSeen = (code: string): boolean => !hidden.includes(code);
    // Only sections that are seen are asked for their codes. With `vd` hidden the call is
    // `diagnosisCodes(rec, "td")`, so its diagnoses cannot come back through this paragraph.
    const diagnoses = diagnosisCodes(rec, ...(["td", "vd"] as const).filter(isSeen));
    // The headings tell what was corrected, also where they are hidden.
    const seen = Object.entries(withoutReplaced(s.data ?? {})).filter(([code]) => isSeen(code));
    const results = lvToText(Object.fromEntries(seen) as DekurzJSON);
    // The table prints what `analyzePatientCode` makes of this code, while the QR code below takes
    // it unchanged.
    const code = codeForVisit(s, p);
    // The number follows from the moment when the record was first stored.
    const number = u.ispzsInstallId && s.ts ? olvaToNcziId(u.ispzsInstallId, s.ts) : "";
    // Without a number the QR code holds three values joined by bars, such as
    // `A1|B2|2026-03-12T08:05:00.000Z`, and the line under it stays empty.
    return [
      html`<header>${letterhead(u)}<hr><h1>Lekárska správa - nález</h1><hr></header>
        <table class="patient">
          <tr>
            <td>Meno: <b>${p.firstName} ${p.lastName}</b></td>
            <td>Zdravotná poisťovňa: <b>${s.billTo}</b></td>
          </tr>
          <tr>
            <td>Rodné číslo/ID: ${analyzePatientCode(code).code}</td>
            <td>Dátum ošetrenia: ${day(s.time)}</td>
          </tr>
          <tr>
            <td>Bydlisko: ${p.address && `${p.address}, `} ${p.city} ${p.postcode}</td>
            <td>Čas ošetrenia: ${s.time && timeSlovak(s.time)}</td>
          </tr>
        </table>
        ${diagnoses.length > 0 && html`<p><b>Diagnózy:</b> ${codeList(diagnoses)}</p>`}
        ${recordBody(s.content, hidden)}${nameOnFurtherPages(p)}
        ${results && html`<p><b>Lab.vys.:</b> ${cleanMarkup(results)}</p>`}
        ${isOn(informovanySuhlas) && consent(vzor)}
        <footer>
          <div class="qr">
            ${qrCode(number || `${u.identity.code}|${code}|${s.time}`, "60px")}
            <div class="number">${number}</div>
          </div>
          ${signature(u.identity)}
        </footer>`,
    ];
  },
});
