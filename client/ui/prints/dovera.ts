/** Pages of the insurer Dôvera's portal. His plugin logs the user in and answers with a message that opens the page. */
import { billto2ZP } from "../../../shared/clever-utils.ts";
import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { asText } from "../../../shared/scalar.ts";
import type { PrintData, PrintRecord } from "../../../shared/types/print.ts";
import { Store } from "../features/store-adaptor.ts";
import { redAddUiMessage } from "../reducers/messages.ts";
import { askPlugins } from "./ask-plugins.ts";
import { isBloEnabled } from "./availability.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";

/**
 * Both must hold: the user's identity is enabled, and the patient's billTo maps to the text "24".
 */
const isForInsured = ({ u, p }: PrintData): boolean =>
  isBloEnabled(u?.identity) && billto2ZP(p?.billTo) === "24";

/**
 * The code and title name the page to open; navrh is filled just by the entry that registers a
 * proposal.
 */
interface PortalPage {
  code: string;
  title: string;
  navrh?: { typ: string; dg: string };
}

/**
 * The entries below all end here and differ in the page they pass. An item without _data still
 * asks, with patient and session undefined.
 */
const openPage = ({ _data: { p, s } = {} }: PrintSearchItem, page: PortalPage): void =>
  askPlugins("UI_ZP_LOGIN_TOKEN", { patient: p, session: s, page });

const proposalsOf = (record: PrintRecord | undefined): SectionHelper<"z-navrh">[] =>
  new HrHelper(record).getSectionsByType("z-navrh") || [];
/** Without a number of the insurer's. */
const isNew = (proposal: SectionHelper<"z-navrh">): boolean => !proposal.print("id");

/**
 * False means that at least one proposal is new. Of two proposals, one numbered and one not, the
 * entry stays enabled; with both numbered the second text is given.
 */
function lacksProposal({ s }: PrintData): string | false {
  const proposals = proposalsOf(s);
  if (!proposals.length) return "dekurz neobsahuje žiadny návrh";
  return proposals.some(isNew) ? false : "dekurz obsahuje len navrhy s vyplneným evid. číslom od ZP";
}

/** The first proposal that the insurer doesn't have yet, for the diagnosis before it. */
function registerProposal(item: PrintSearchItem): void {
  const record = item._data?.s;
  const proposal = proposalsOf(record).find(isNew);
  // The search starts from the chosen proposal, so in a record with several diagnoses the one
  // taken belongs before that proposal, not just anywhere in the record.
  const diagnosis = new HrHelper(record).findBefore("vd", proposal);
  // The entry's isDisabled checks that a new proposal exists but not that a diagnosis precedes it,
  // so that case comes out here: the user gets a message and the plugin isn't asked.
  if (!proposal || !diagnosis) {
    const text = "pred sekciou `z-navrh` je nutné uviesť diagnózu (sekcia `vd`)";
    Store.instance.dispatch(redAddUiMessage({ text, severity: 5 }));
    return;
  }
  const navrh = {
    typ: asText(proposal.getPropertyValueFromField("typ")),
    dg: asText(diagnosis.getIdFromField("id", "id")),
  };
  openPage(item, { code: "EVIDUJNAVRH", title: "Evidovanie návrhu ZS", navrh });
}

export const doveraPobocka: PrintDefinition = {
  title: "Dôvera - Elektronická pobočka",
  // Needs no patient and doesn't look at the insurer, unlike the three entries below.
  isDisabled: ({ u }) => !isBloEnabled(u?.identity),
  executeReport: (item) => openPage(item, { code: "EPPZS", title: "Dôvera - Elektronická pobočka" }),
};

export const doveraPomaha: PrintDefinition = {
  title: "DôveraPomáha",
  isDisabled: (data) => !isForInsured(data),
  executeReport: (item) => openPage(item, { code: "DMP1", title: "DôveraPomáha" }),
};

export const doveraEvidujNavrh: PrintDefinition = {
  title: "Dôvera - Evidovanie návrhu ZS",
  // The order matters: for a patient who isn't insured here the result is true, which hides the
  // entry; the texts about proposals are reached just for the others.
  isDisabled: (data) => !isForInsured(data) || lacksProposal(data),
  executeReport: registerProposal,
};

export const doveraNavrhy: PrintDefinition = {
  title: "Dôvera - Návrh(y) zdravotnej starostlivosti pre pacienta",
  isDisabled: (data) => !isForInsured(data),
  executeReport: (item) => openPage(item, { code: "ZOBRAZNAVRH", title: "Návrhy ZS" }),
};
