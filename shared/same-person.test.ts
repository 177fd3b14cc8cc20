/*
 * Tables of name pairs and titled names, with the answer that the matching must give. The people
 * have no birth dates, so names alone decide whether they are one person.
 */
import { expect, it } from "vitest";
import { hasSameSurname, isSamePerson, partTitles } from "./same-person.ts";

// "|Novák Peter" against Ján Novák: the shared surname is taken out, and "peter" is left, which
// differs from "jan". "|Malá Kováčová" loses both words as women's surnames, so no first name is
// left to disagree.
it.each<[known: string, coming: string, isSame: boolean]>([
  ["Ján Novák", "JAN Novak", true],
  ["Eva Stará", "Eva Nová-Malá", true],
  ["Jana Nováková", "Ján Novák", false],
  ["Ján Novák", "J. Novák", true],
  ["Jozef Novák", "J. Novák", true],
  ["Jozef Novák", "Joz. Novák", true],
  ["Jozef Novák", "P. Novák", false],
  ["Anna Mária Malá", "Mária Malá", true],
  ["Anna-Mária Malá", "Mária Anna Veľká", true],
  ["Ing. Ján Novák", "Ján Novák, Ph.D.", true],
  ["Mgr. art. Ján Novák", "Mgr. art. Peter Novák", false],
  ["Eva Malá", "|p. Malá", true],
  ["Thi Lan Nguyen", "Thi Hoa Nguyen", false],
  ["Peter Kováč", " Kováč", true],
  ["NEZNÁME Kováč", "Peter Kováč", true],
  ["Peter Kováč", "??? Kováč", true],
  // In exchanged columns, and with both names in one.
  ["Ján Novák", "Novák Ján", true],
  ["Ján Novák", "Novák Peter", false],
  ["Ján Novák", "|Novák Ján", true],
  ["Ján Novák", "|J. Novák", true],
  ["Ján Novák", "|Novák Peter", false],
  ["Ján Novák", "Novák Peter|", false],
  ["|Kováč Eva", "|Kováč Peter", false],
  ["Eva Malá", "|Malá Kováčová", true],
  ["Eva Nová", "|Nová Malá", true],
  ["Eva Nová", "|Nová Jana", false],
])("%s under the number of %s: %s", (known, coming, isSame) => {
  const read = (text: string) => {
    // The last word is the surname where nothing parts the two.
    const [firstName = "", lastName = ""] = text.includes("|") ? text.split("|") : text.split(/ (?=\S+$)/);
    // Only the last space splits: "Anna Mária Malá" gives "Anna Mária" and "Malá", and " Kováč" an
    // empty first name.
    return { firstName, lastName };
  };
  expect(isSamePerson(read(known), read(coming))).toBe(isSame);
  // First names are sought with the other side's surnames in view, so both orders are tried.
  expect(isSamePerson(read(coming), read(known))).toBe(isSame);
});

// One shared word is enough, and an empty surname contradicts nobody.
it.each([
  ["Nováková-Malá", "NOVAKOVA", true],
  ["Novák", "Ing. Novák", true],
  ["Novák", "", true],
  ["Novák", "Nováková", false],
])("the surnames %s and %s: %s", (one, other, isSame) => {
  expect(hasSameSurname(one, other)).toBe(isSame);
});

// "Prof" without a full stop counts as a name; "Prof." alone is kept because no letters would be
// left.
it.each([
  ["PhDr. Štefan", "Štefan", "PhDr."],
  ["prof.MUDr.Novák, Ph.D., MPH", "Novák", "prof. MUDr. Ph.D. MPH"],
  ["Dr.h.c. Novák, LL.M.", "Novák", "Dr. h.c. LL.M."],
  ["Ing. arch. Malá (Bc.), rod. Nová", "Malá, rod. Nová", "Ing. arch. Bc."],
  ["MUDR NOVÁK CSC", "NOVÁK", "MUDR CSC"],
  // They tell a son from his father.
  ["Ing. Novák ml.", "Novák ml.", "Ing."],
  ["Novák, st.", "Novák, st.", ""],
  // Surnames, also of somebody with a title.
  ["Doc", "Doc", ""],
  ["Ing. Prof", "Prof", "Ing."],
  ["Prof.", "Prof.", ""],
  ["Ph. Ing Phung", "Ph. Ing Phung", ""],
  ["", "", ""],
])("the name in %j is %j, with the titles %j", (text, name, titles) => {
  // Splitting "" would give [""], not an empty list.
  expect(partTitles(text)).toEqual({ name, titles: titles ? titles.split(" ") : [] });
});
