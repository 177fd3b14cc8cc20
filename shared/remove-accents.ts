/** Letters whose stroke, or missing dot, is no combining mark, so that decomposing leaves it. */
const STROKED: { readonly [letter: string]: string } = {
  ł: "l",
  Ł: "L",
  đ: "d",
  Đ: "D",
  ø: "o",
  Ø: "O",
  ı: "i",
};

/** The same text without diacritics: "Ľubomír Łukasz" gives "Lubomir Lukasz". */
export function removeAccents(text: string): string {
  return text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[łŁđĐøØı]/g, (letter) => STROKED[letter])
    .normalize("NFC");
}
