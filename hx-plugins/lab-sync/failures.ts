import { escapeHtml } from "../../shared/html-text.ts";

const ADVICE = "Keď pacienta založíte alebo opravíte jeho rodné číslo, výsledky sa zapíšu samy.";

/** By what the server or the reader of the file said. Another reason stands as it came, for who is called to help. */
const reasons: [said: RegExp, words: string, advice?: string][] = [
  [/^neznamy patientCode/, "pacienta s týmto číslom nemáte v evidencii", ADVICE],
  [/nie je unikatne/, "toto číslo majú v evidencii viacerí pacienti", ADVICE],
  [/^chyba RC pacienta/, "laboratórium neposlalo rodné číslo, výsledky si vyžiadajte znova"],
  [/^chyba datum/, "laboratórium neposlalo dátum, výsledky si vyžiadajte znova"],
  [/^poškodená správa/, "správa laboratória je poškodená, výsledky si vyžiadajte znova"],
  [/^nie je to XML/, "nie je to správa, ktorá sa dá zapísať, prezrite si ju v priečinku laboratória"],
];

/** What a doctor reads of the results that wait; a line is "<code>,<surname>,<file>,<reason>". Markup. */
export function inWords(lines: readonly string[]): string {
  const advices = new Set<string>();
  const texts = lines.filter(Boolean).map((line) => {
    const [, code = "", lastName = "", file = "", said = line] =
      /^([^,]*),([^,]*),([^,]*),(.*)$/.exec(line) ?? [];
    const [, words, advice] = reasons.find(([reason]) => reason.test(said)) ?? [];
    if (advice) advices.add(advice);
    const whose = [lastName, code && `(${code})`].filter(Boolean).join(" ") || `súbor ${file}`;
    return `${whose}: ${words ?? `výsledky sa nedajú zapísať (${said})`}.`;
  });
  return [...new Set(texts), ...advices].map((text) => `<p>${escapeHtml(text)}</p>`).join("");
}
