import { installedCast } from "../../install.ts";

/** What the insurers know of a person of the cast. */
export interface Insured {
  name: string;
  /** The code of the insurer who really insures him; none for who pays himself. */
  insurer: string | undefined;
}

/** Who is insured elsewhere than the practice has noted. */
const insuredElsewhere: { [name: string]: string } = { "Silvia Lopúchová": "27" };

/** The cast by birth number without slash, or by the identifier of a foreigner's code. */
export function readInsured(root: string): Map<string, Insured> {
  return new Map(
    installedCast(root).map(({ code, firstName, lastName, billTo }) => {
      const name = `${firstName} ${lastName}`;
      const insurer = insuredElsewhere[name] ?? (billTo === "0" ? undefined : String(billTo));
      return [code.replace(/-..$/, ""), { name, insurer }];
    }),
  );
}
