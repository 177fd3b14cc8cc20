/** Certifies that somebody is fit to drive, on a card that is folded. */
import { practiceAddress } from "../runtime/format.ts";
import { blank, day, defineForm, html, type Insertable, limited, struckUnless } from "../runtime/index.ts";
import { driverGroups } from "../runtime/licence.ts";
import css from "./sposobilost-vodica.css?inline";

/** Nobody can add a group to it by hand. */
const NONE = "x".repeat(17);

/**
 * Sets the bold number apart from the text. The card numbers its points 1 to 8, and the three
 * verdicts carry numbers 1 to 3 of their own.
 */
const point = (number: string, text: Insertable) => html`<b class="number">${number}</b>${text}`;

defineForm({
  page: [210, 296],
  margin: 0,
  css,
  needs: ["t-sposobilost-vodica", "dekurz neobsahuje doklad o spôsobilosti vodica"],
  // Everything on the card comes from the first such record. The groups assessed are read twice:
  // as markup for point 4, and as plain text for driverGroups, whose result is joined with commas
  // in line a).
  sheets({ data: { p, u } }, rec) {
    const certificate = rec.first("t-sposobilost-vodica", "");
    const { pzs } = u.identity;
    // Builds one verdict: its heading and, below it, the groups it applies to. The height limits
    // only the groups, here 12, 8 and 16, while the heading has a fixed 4.
    const result = (
      number: string,
      lead: string,
      field: "sposobily" | "nesposobily" | "obmedzene_sposobily",
      height: number,
    ) => {
      // An empty field and one that holds exactly the seventeen x's of NONE both count as
      // unanswered. A field with "B, C" counts as filled.
      const isFilled = !["", NONE].includes(certificate.text(field));
      const line = point(number, html`<b>${lead}</b> na vedenie motorových vozidiel skupiny:`);
      // Both unanswered cases print the same row of x's. The heading and this value go through
      // struckUnless with the same flag, so they cannot disagree.
      const value = isFilled ? certificate.markup(field) : NONE;
      return html`${limited(4, struckUnless(isFilled, line))}
        <div class="value">${limited(height, struckUnless(isFilled, value))}</div>`;
    };
    return [
      blank(
        105,
        142,
        html`<div class="panel">
            <h1>Doklad o zdravotnej spôsobilosti vodiča/doklad o podmienenej zdravotnej spôsobilosti</h1>
            ${limited(8, point("1.", html`${pzs.name}, ${practiceAddress(pzs)}`))}
            ${limited(4, point("2.", html`${p.firstName} ${p.lastName}`))}
            ${limited(4, point("3.", p.rc || day(p.birthDate)))}
            ${limited(4, point("4.", certificate.markup("posudzovany")))}
            ${limited(4, point("5.", "menovaný bol posudzovaný"))}
            ${limited(
              4,
              html`a) ako vodič skupiny <b class="groups">${driverGroups(certificate.text("posudzovany")).join(", ")}</b>`,
            )}
            ${limited(4, "b) s následovným výsledkom:")}
            ${result("1.", "spôsobilý bez obmedzenia", "sposobily", 12)}
          </div>
          <div class="panel overturned">
            ${result("2.", "nespôsobilý", "nesposobily", 8)}
            ${result("3.", "spôsobilý s podmienkou", "obmedzene_sposobily", 16)}
            <div class="gap"></div>
            ${limited(4, point("6.", html`${pzs.city}, ${certificate.markup("datum")}`))}
            ${limited(4, point("7.", html`Platnosť do: ${certificate.markup("platny")}`))}
            ${limited(4, point("8.", html`Ev. č.: ${certificate.markup("EC")}`))}
          </div>`,
      ),
    ];
  },
});
