/** Pages of the insurer Dôvera's portal. */
import { HrHelper } from "../../../shared/hr-helper.ts";
import type { PrintData } from "../../../shared/types/print.ts";
import { isBloEnabled } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";

const isForInsured = ({ u, p }: PrintData): boolean =>
  isBloEnabled(u?.identity) && String(p?.billTo) === "24";

function lacksProposal({ s }: PrintData): string | false {
  const proposals = new HrHelper(s).getSectionsByType("z-navrh") || [];
  if (!proposals.length) return "dekurz neobsahuje žiadny návrh";
  const isNew = proposals.some((proposal) => !proposal.print("id"));
  return isNew ? false : "dekurz obsahuje len navrhy s vyplneným evid. číslom od ZP";
}

export const doveraPobocka: PrintDefinition = {
  title: "Dôvera - Elektronická pobočka",
  isDisabled: ({ u }) => !isBloEnabled(u?.identity),
};

export const doveraPomaha: PrintDefinition = {
  title: "DôveraPomáha",
  isDisabled: (data) => !isForInsured(data),
};

export const doveraEvidujNavrh: PrintDefinition = {
  title: "Dôvera - Evidovanie návrhu ZS",
  isDisabled: (data) => !isForInsured(data) || lacksProposal(data),
};

export const doveraNavrhy: PrintDefinition = {
  title: "Dôvera - Návrh(y) zdravotnej starostlivosti pre pacienta",
  isDisabled: (data) => !isForInsured(data),
};
