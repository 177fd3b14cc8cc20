/** The patient's general consent, for any record. */
import { timeSlovak } from "../../../shared/time-helper.ts";
import { cells, confirmation, consentStyles, consentTitle, declaration } from "../runtime/consent.ts";
import { practiceAddress } from "../runtime/format.ts";
import { defineForm, html, isOn, patientNumber } from "../runtime/index.ts";

defineForm({
  flow: true,
  css: consentStyles,
  copies: true,
  sheets({ data: { p, u, datumoff } }) {
    const { pzs } = u.identity;
    // One reading of the clock serves both date and time, so they cannot fall on two sides of
    // midnight. It is the moment of printing, not that of the record.
    const now = new Date();
    // With `datumoff` on, `confirmation` gets false in place of both the date and the time.
    const isDated = !isOn(datumoff);
    return [
      html`${cells("60% 40%", [html`<b>${pzs.name}</b>`, html`<b>${practiceAddress(pzs)}</b>`])}
        ${consentTitle}
        <p>${declaration(html`<b>${p.firstName} ${p.lastName}</b>, rodné číslo <b>${patientNumber(p)}</b>`)}.</p>
        ${confirmation(pzs.city, isDated && now.toLocaleDateString("sk"), isDated && timeSlovak(now))}`,
    ];
  },
});
