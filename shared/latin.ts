const ROMAN_PAIRS: readonly (readonly [symbol: string, value: number])[] = [
  ["M", 1000],
  ["CM", 900],
  ["D", 500],
  ["CD", 400],
  ["C", 100],
  ["XC", 90],
  ["L", 50],
  ["XL", 40],
  ["X", 10],
  ["IX", 9],
  ["V", 5],
  ["IV", 4],
  ["I", 1],
];

const TO_TWENTY = (
  "unam duas tres quattuor quinque sex septem octo novem decem undecim duodecim tredecim quattuordecim " +
  "quindecim sedecim septendecim duodeviginti undeviginti viginti"
).split(" ");
const TENS = "triginta quadraginta quinquaginta sexaginta septuaginta octoginta nonaginta centum".split(" ");
const HUNDREDS =
  "duecenti trecenti quadringenti quingenti sescenti septingenti octogenti nongenti mille".split(" ");

type WordTable = { [n: number]: string };

function buildWords(): WordTable {
  const words: WordTable = {};
  TO_TWENTY.forEach((word, i) => {
    words[i + 1] = word;
  });
  TENS.forEach((word, i) => {
    words[30 + 10 * i] = word;
  });
  HUNDREDS.forEach((word, i) => {
    words[200 + 100 * i] = word;
  });
  for (let ten = 20; ten < 100; ten += 10) {
    for (let unit = 1; unit <= 7; unit++) words[ten + unit] = `${words[ten]} ${words[unit]}`;
    words[ten + 8] = `duode${words[ten + 10]}`;
    words[ten + 9] = `unde${words[ten + 10]}`;
  }
  words[22] = "viginti duo";
  return words;
}

const UNITS: ReadonlyMap<string, string> = new Map([
  ["mg", "milligrammata"],
  ["ml", "milliliter"],
  ["µg", "microgrammata"],
]);

/** Name, count, "x", an inner count that is not printed, strength, unit: "tbl flm 20x500 mg". */
const DOPLNOK = /^\s*(\D*)(\d+)x(?:\(\d+x)?([\d,]+)\s+([a-zµ]+)/;

const wholeNumber = (num: number | string) => Number.parseInt(String(num), 10);

/** A quantity as a prescription states it: in Roman digits and in Latin words. */
export class LatinNumbers {
  static readonly fixMap: Readonly<WordTable> = buildWords();

  readonly number: number | string;
  readonly roman: string;
  readonly words: string;

  constructor(num: number | string) {
    this.number = num;
    this.roman = LatinNumbers.romanize(num);
    this.words = LatinNumbers.romanWords(num);
  }

  /** Empty for what is no number above zero. */
  static romanize(num: number | string): string {
    let rest = wholeNumber(num);
    if (!(rest > 0)) return "";
    let roman = "";
    for (const [symbol, value] of ROMAN_PAIRS) {
      roman += symbol.repeat(Math.floor(rest / value));
      rest %= value;
    }
    return roman;
  }

  /** "?" and the number for what has no word; numbers above 1100 stay in digits. */
  static romanWords(num: number | string): string {
    const n = wholeNumber(num);
    const word = LatinNumbers.fixMap[n];
    if (word) return word;
    if (!(n > 100)) return `?${n}`;
    if (n > 1100) return String(n);
    const hundreds = Math.ceil(n / 100 - 1) * 100;
    return `${LatinNumbers.fixMap[hundreds]} ${LatinNumbers.fixMap[n - hundreds]}`;
  }

  /**
   * Strength and count from the supplement text of a drug package; false when
   * the text has another form. A number alone is put in words.
   */
  static doplnokToRomanWords(txt: number | string, breakChar = "\n"): string | false {
    if (!Number.isNaN(Number(txt))) return LatinNumbers.romanWords(txt);
    const found = DOPLNOK.exec(String(txt));
    if (!found) return false;
    const [, name, count, amount, unit] = found;
    // Latin words have no fractions, and a strength that loses its fraction is a wrong dose.
    const strength = /,.*[1-9]/.test(amount) ? amount : LatinNumbers.romanWords(amount);
    return (
      `(${UNITS.get(unit) ?? "???"} ${strength})${breakChar}` +
      `à ${LatinNumbers.romanize(count)} (${LatinNumbers.romanWords(count)}) ${name}`
    );
  }
}
