/** The opinion whether somebody is fit for the work that he is to do. */
import { WORK_CATEGORIES } from "../../../shared/official-wording.ts";
import { buildAddress, practiceAddress } from "../runtime/format.ts";
import { day, defineForm, entry, fillInLine, html, signatureLine } from "../runtime/index.ts";
import css from "./vykon-cinnosti.css?inline";

/**
 * The keys are values of the choice "zamestnavatel", and each row pairs a printed label with the
 * field that fills it. A self-employed person, "fizycka_osoba", has no entry on purpose of the
 * layout: the employer's block is then left out and the next block gets another heading.
 */
const employers = {
  pravnik: {
    title: "Zamestnávateľ je právnická osoba:",
    rows: [
      ["Obchodné meno a právna forma:", "obchodne_meno"],
      ["Sídlo:", "sidlo"],
    ],
  },
  podnikatel: {
    title: "Zamestnávateľ je fyzická osoba, podnikateľ:",
    rows: [
      ["Meno a priezvisko:", "meno_priezvisko"],
      ["Miesto podnikania:", "miesto_podnikania"],
    ],
  },
} as const;

/**
 * Each entry is the value stored in "zaver" and the printed sentence; b), c) and d) also name a
 * field for details and a hint about what to write there. The letters are part of the sentences,
 * so a change of order means changing them too. The ids must stay equal to the stored values,
 * otherwise the chosen conclusion would be struck out like the others.
 */
const conclusions = [
  ["sposobily", "a) Spôsobilý na výkon posudzovanej práce *)"],
  [
    "sposobily_docasne_obmedzenie",
    "b) Spôsobilý na výkon posudzovanej práce s dočasným obmedzením *)",
    "sposobily_docasne_obmedzenie_info",
    "(uviesť pracovné operácie, ktoré nemôže vykonávať a časové obmedzenie)",
  ],
  [
    "sposobily_trvale_obmedzenie",
    "c) Spôsobilý na výkon posudzovanej práce s trvalým obmedzením *)",
    "sposobily_trvale_obmedzenie_info",
    "(uviesť pracovné operácie, ktoré nemôže vykonávať)",
  ],
  [
    "nesposobily_docasne",
    "d) Dočasne nespôsobilý na výkon posudzovanej práce *)",
    "nesposobily_docasne_info",
    "(uviesť časové obmedzenie)",
  ],
  ["nesposobily_dlhodobo", "e) Dlhodobo nespôsobilý na výkon posudzovanej práce *)"],
] as const;

defineForm({
  flow: true,
  css,
  needs: ["t-vykon-cinnosti", "dekurz neobsahuje sekciu vykon cinnosti"],
  // The entries for the personal number, the workplace and work under special regulations are
  // called without a value, so the opinion prints their labels alone.
  sheets({ data: { p, s, u } }, rec) {
    const opinion = rec.first("t-vykon-cinnosti", "");
    const { pzs } = u.identity;
    const kind = opinion.choice("zamestnavatel");
    // The cast tells the compiler that the kind is always one of the keys, but at run time
    // "fizycka_osoba" or an empty choice gives undefined. The test of employer further down is
    // therefore needed, although by its type it looks superfluous; without it, reading the title
    // would throw.
    const employer = employers[kind as keyof typeof employers];
    // Compared with the id of each conclusion. With "nesposobily_docasne", d) stays readable and
    // a), b), c) and e) get the class "struck". Details are read only for the chosen conclusion,
    // so a limitation still stored under b) does not show up once d) is chosen; the line of b)
    // gets false instead.
    const chosen = opinion.choice("zaver");
    // With "pravnik" the sheet shows the employer's title, its two rows and then the data under
    // "Údaje o zamestnancovi:". The rows come from the employers table, so a further field of an
    // employer needs only a new pair there.
    return [
      html`<div class="issuer">
          <div>
            <div>Pracovná zdravotná služba: *)</div>
            <div>Poskytovateľ zdravotnej starostlivosti: *)</div>
            ${entry("Názov:", pzs.name)}
            ${entry("Sídlo:", practiceAddress(pzs))}
            ${entry("IČO:", pzs.ico)}
          </div>
          <div>${entry("Evidenčné číslo posudku:", opinion.markup("EC"))}</div>
        </div>
        <header><h1><span class="capitals">Lekársky posudok</span><br>o zdravotnej spôsobilosti na prácu</h1></header>
        <main>
          ${
            employer &&
            html`<div class="block">
              <b>${employer.title}</b>
              ${employer.rows.map(([label, field]) => entry(label, opinion.markup(field)))}
            </div>`
          }
          <div class="block">
            <b>${
              kind === "fizycka_osoba"
                ? "Fyzická osoba – podnikateľ, ktorý nezamestnáva iné fyzické osoby:"
                : "Údaje o zamestnancovi:"
            }</b>
            ${entry("Meno a priezvisko:", html`${p.firstName} ${p.lastName}`)}
            ${entry("Dátum narodenia:", day(p.birthDate))}
            ${entry("Bydlisko:", buildAddress(p))}
            ${entry("Osobné číslo: *)")}
            ${entry("Pracovisko:")}
            ${entry("Profesia - pracovné zaradenie - posudzovaná práca:", opinion.markup("profesia"))}
            ${entry("Faktory práce a pracovného prostredia:", opinion.markup("faktory_prace"))}
            ${entry(
              html`Kategória práce<sup>1)</sup> pre jednotlivé faktory práce a pracovného prostredia:`,
              opinion.markup("kategoria"),
            )}
            ${entry("Práca podľa osobitných predpisov: *)")}
          </div>
          <b>Záver:</b>
          ${conclusions.map(
            ([id, conclusion, detail, hint]) =>
              html`<div class="conclusion ${id !== chosen && "struck"}">
                ${conclusion}
                ${detail && fillInLine(id === chosen && opinion.markup(detail))}
                ${hint && html`<div class="hint">${hint}</div>`}
              </div>`,
          )}
          ${signatureLine(
            "odtlačok pečiatky s uvedením špecializácie lekára",
            "a podpis lekára vykonávajúceho lekársku preventívnu",
            "prehliadku vo vzťahu k práci",
          )}
          <div class="foot">
            ${entry("Dátum:", day(s.time))}
            <div>*) nehodiace sa prečiarknite.</div>
            <div class="footnotes"><p>1) ${WORK_CATEGORIES}</p></div>
          </div>
        </main>`,
    ];
  },
});
