import { installedCast } from "../../install.ts";

/** What the insurers know of a person of the cast. */
export interface Insured {
  name: string;
  /** The code of the insurer who really insures him; none for who pays himself. */
  insurer: string | undefined;
  /** Insured in another state of the Union; the insurer pays for his care here. */
  isForeigner: boolean;
  /** In euro; who owes so much is treated in urgent cases alone. */
  debt: number;
  /** What was prescribed to him before the demo practice was installed. */
  drugs: { name: string; time: string }[];
}

const insuredElsewhere: { [name: string]: string } = { "Silvia Lopúchová": "27" };
const debts: { [name: string]: number } = { "Marek Jedľa": 187.4 };

interface DemoRecord {
  time: string;
  data: { r?: { value: { id: { value: string } } }[] };
}

/** The cast by birth number without slash, or by the identifier of a foreigner's code. */
export function readInsured(root: string): Map<string, Insured> {
  return new Map(
    installedCast(root).map(({ code, firstName, lastName, billTo, __ }) => {
      const name = `${firstName} ${lastName}`;
      const records = __.hrs.data as unknown as DemoRecord[];
      return [
        code.replace(/-..$/, ""),
        {
          name,
          insurer: insuredElsewhere[name] ?? (billTo === "0" ? undefined : String(billTo)),
          isForeigner: code.endsWith("-CZ"),
          debt: debts[name] ?? 0,
          drugs: records.flatMap(({ time, data }) =>
            (data.r ?? []).map(({ value }) => ({ name: value.id.value, time })),
          ),
        },
      ];
    }),
  );
}
