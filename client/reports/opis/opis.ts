/** A plain copy of the whole record. */
import type { RecordPrintOptions } from "../../../shared/types/print.ts";
import { buildAddress } from "../runtime/format.ts";
import { day, defineForm, html, isOn, patientNumber } from "../runtime/index.ts";
import {
  consent,
  hiddenSections,
  nameOnFurtherPages,
  recordBody,
  recordStyles,
} from "../runtime/record-print.ts";
import css from "./opis.css?inline";

// The order of the styles matters: opis.css follows the shared ones and so wins where both rules
// have equal weight.
defineForm<RecordPrintOptions>({
  flow: true,
  css: recordStyles + css,
  copies: true,
  ownAutoprint: true,
  sheets({ data }) {
    const { p, s, u, hideSekcie, informovanySuhlas, skryDiagnozy, tlacDatum, vzor } = data;
    const { identity } = u;
    // Identity and its `pzs` must both be there, since no default stands in for them and the table
    // reads their fields directly.
    const { pzs } = identity;
    // `skryDiagnozy` adds `vd` to whatever the section setting hides: if that gives `lv`, the list
    // is `vd`, `lv`. The code may stand in it twice when both settings name it. `td` is not
    // touched by this switch.
    const hidden = [...(isOn(skryDiagnozy) ? ["vd"] : []), ...hiddenSections(hideSekcie, s.data)];
    return [
      html`<table>
          <tr>
            <td colspan="3">${identity.name} (${identity.code})<br>${pzs.street}, ${pzs.zip} ${pzs.city}</td>
            <td>${identity.type}<br>${pzs.code}</td>
          </tr>
          <tr class="separated">
            <td colspan="3">Meno pacienta: <b>${p.title} ${p.firstName} ${p.lastName}</b></td>
            <td>Rodné číslo: <b>${patientNumber(p)}</b></td>
          </tr>
          <tr>
            <td colspan="3">Adresa  pobytu: ${buildAddress(p)}</td>
            <td>Poisťovňa: ${s.billTo}</td>
          </tr>
        </table>
        ${isOn(tlacDatum) && html`<p>Dátum: ${day(s.time)}</p>`}
        ${recordBody(s.content, hidden)}${nameOnFurtherPages(p)}
        ${isOn(informovanySuhlas) && consent(vzor)}
        <footer></footer>`,
    ];
  },
});
