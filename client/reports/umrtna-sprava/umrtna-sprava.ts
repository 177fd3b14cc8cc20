/** Report on the examination of a dead body: the official paper, with what does not apply struck out. */
import { deathStyles, orWhatIsMissing, strike } from "../runtime/death.ts";
import { area, defineForm, html, monospaced, place, problem } from "../runtime/index.ts";
import { paper } from "./paper.ts";
import { findings, lists, signs, type Word } from "./places.ts";

const line = `${monospaced}; letter-spacing: 0.2mm`;
/**
 * Takes the height first, because the width may be left out, whereas area wants the width first:
 * text(5, 105) is 105 wide and 5 high.
 */
const text = (height: number, width = 150) =>
  `${area(width, height)}; letter-spacing: 0.2mm; line-height: 4.7mm`;

defineForm({
  margin: 0,
  css: deathStyles,
  needs: ["u-umrtie", "dekurz neobsahuje sekciu umrtie"],
  // The paper is worked out in one pass over the first u-umrtie record: which findings are open,
  // which words are struck, and then the values for the dotted lines.
  sheets: ({ data: { p, u } }, rec) =>
    orWhatIsMissing(rec, () => {
      const death = rec.first("u-umrtie", "");
      type Field = Parameters<typeof death.choice>[0];
      // Only "1" means that the finding is there. "0" and a missing answer are treated alike, so
      // the paper then says no.
      const isThere = (finding: Field) => death.choice(finding) === "1";
      // A detail counts only together with its finding. If the police were noted and the finding
      // was later set to "0", the stored name of the policeman gives way to false.
      const of = (finding: Field, field: Field) => isThere(finding) && death.markup(field);
      // Findings without an answer. Since isThere takes them for a no, their names are put into a
      // notice ahead of the paper, so that the doctor learns of an answer he did not give.
      const open = findings.flatMap(([field, , , name]) => (death.choice(field) ? [] : name));
      // Three rules add up here. A finding loses one of its two words in every case, a list loses
      // words only once something was chosen in it, and a sign is struck when it was not crossed,
      // even if it has no answer at all. The last two apply only where the finding is there.
      const struck: Word[] = [
        ...findings.map(([field, yes, no]) => (isThere(field) ? no : yes)),
        ...lists.flatMap(([finding, field, words]) => {
          const chosen = death.choice(field);
          // The choice is the position in the list counted from 1, so the order of the words in
          // places.ts carries meaning. With "2" for the second list, "ťažšie" stays and the other
          // three are struck.
          return isThere(finding) && chosen ? words.filter((_, place) => String(place + 1) !== chosen) : [];
        }),
        ...signs.flatMap(([finding, field, ...words]) => (isThere(finding) && !isThere(field) ? words : [])),
      ];
      // The notice is added only when findings are open; otherwise the paper is the single item.
      // The strikes and the values are positioned separately from the drawing, by the same
      // coordinates.
      return [
        ...(open.length
          ? [
              problem(
                `Nálezy bez odpovede: ${open.join(", ")}. Tlačivo na ne odpovedá „nie“. ` +
                  "Ak to neplatí, doplňte ich v dekurze.",
              ),
            ]
          : []),
        html`${paper}${struck.map(([, left, top, width]) => strike(left, top, width))}${place(
          [
            ["patient", 58, 35, line],
            ["rc", 135, 35, line],
            ["address", 41, 40, line],
            ["history", 24, 51, text(17)],
            ["policeUnit", 96, 76, line],
            ["policeman", 96, 81, line],
            ["policeContact", 146, 81, line],
            ["site", 24, 91.5, text(14)],
            ["objects", 24, 112, text(5)],
            ["objectsGivenTo", 126, 122, line],
            ["clothing", 24, 132, text(9)],
            ["valuables", 39, 143, line],
            ["valuablesGivenTo", 126, 143, line],
            ["lividityColour", 76, 153.5, line],
            ["lividityPlace", 136, 153.5, line],
            ["injuries", 24, 228, text(5)],
            ["examined", 67, 235, text(5, 105)],
            ["cause", 49, 240.5, text(5, 127)],
            ["doctor", 85, 246.5, text(5, 87)],
          ],
          {
            patient: html`${p.firstName} ${p.lastName}`,
            rc: p.rc,
            address: p.address || "Neznáma",
            history: death.markup("anamneza_a_okolnosti"),
            policeUnit: of("policia", "policia_utvar"),
            policeman: of("policia", "policia_meno"),
            policeContact: of("policia", "policia_kontakt"),
            site: death.markup("miesto_nalezu"),
            objects: death.markup("miesto_predmety"),
            objectsGivenTo: death.markup("odovzdane_predmety"),
            clothing: death.markup("satstvo_popis"),
            valuables: death.markup("cennosti"),
            valuablesGivenTo: death.markup("odovzdane_cennosti"),
            lividityColour: of("posmrtne_skvrny", "posmrtne_skvrny_farba"),
            lividityPlace: of("posmrtne_skvrny", "posmrtne_skvrny_lokalizacia"),
            injuries: of("znamky_zranenia", "znamky_zranenia_popis"),
            examined: html`${death.markup("prehliadka_kde")} ${death.markup("prehliadka_datetime")}`,
            cause: death.markup("pricina_smrti"),
            doctor: [u.display, u.email].filter(Boolean).join(", "),
          },
        )}`,
      ];
    }),
});
