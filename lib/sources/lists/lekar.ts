import { care as cares, findTypStarostBySpec, starostlivost } from "../../../shared/cs.ts";
import { specializationsOf } from "../../../shared/odbornost.ts";
import { asText, sameText } from "../../../shared/scalar.ts";
import { CodeList, type Hints } from "../code-list.ts";
import { render } from "../rendering.ts";
import type { ListItem, SearchItem } from "../types.ts";

type Doctor = Pick<SearchItem, "displayCode1" | "payloadSlim">;

/** The specialisation is the end of a doctor's code. */
const specialisation = ({ displayCode1 }: Pick<SearchItem, "displayCode1">) =>
  specializationsOf({ code: displayCode1 })[0];

/** Of "street, town, postcode", in which any part may be missing. */
function addressOf({ displayDesc2 }: ListItem): { mesto?: string | undefined; psc?: string | undefined } {
  const parts = asText(displayDesc2).split(", ");
  const psc = /^\d{3} ?\d{2}$/.test(parts.at(-1) ?? "") ? parts.pop() : undefined;
  return { psc, mesto: parts.pop() };
}

/** Doctors, an item for each provider where one works. */
export class Lekar extends CodeList {
  protected override readonly hints: Hints = {
    mesto: (item) => addressOf(item).mesto,
    psc: (item) => addressOf(item).psc,
    odbor: specialisation,
    pzs: ({ payloadSlim }) => payloadSlim.ids["pzs"],
  };

  protected override readonly options = {
    props: false,
    detail: render(
      {
        displayName: "meno",
        displayCode1: "kód lekára",
        displaySubtitle: "poskytovateľ",
        displayCode2: "kód poskytovateľa",
        displayDesc2: "adresa",
      },
      "Lekár",
    ),
  };

  getKodLekara({ payloadSlim }: Doctor): string | false {
    return asText(payloadSlim.ids["id"]) || false;
  }

  getKodPzs({ payloadSlim }: Doctor): string | false {
    return asText(payloadSlim.ids["pzs"]) || false;
  }

  getIdentifikatorPzs(doctor: Doctor): string | false {
    return asText(doctor.payloadSlim.ids["pzs"]).slice(0, 6) || false;
  }

  /** The list names no workload. */
  getUvazokLekara(_doctor?: Doctor): number {
    return 1;
  }

  getSpecialization(doctor: Doctor, _care?: unknown): string | undefined {
    return doctor.displayCode1 ? specialisation(doctor) : undefined;
  }

  /** Emergency service is a kind of care of its own, whatever the doctor's specialisation is. */
  getTypStarostlivosti(doctor: Doctor, care?: unknown): string | false | undefined {
    if (!doctor.displayCode1) return false;
    if (sameText(care, cares.LSPP)) return starostlivost.LSPP.code;
    return findTypStarostBySpec(specialisation(doctor))?.code;
  }
}
