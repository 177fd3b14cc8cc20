import { billto2ZP } from "../../shared/clever-utils.ts";
import { hrStates } from "../../shared/cs.ts";
import { formatDay } from "../../shared/date-math.ts";
import { HrHelper, type SectionHelper } from "../../shared/hr-helper.ts";
import { codeOf, isReported, sectionsOf } from "../../shared/hrval/sections.ts";
import { htmlToText } from "../../shared/html-text.ts";
import { asText, sameText } from "../../shared/scalar.ts";
import type { Hr } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import type { Instance } from "../rest/index.ts";
import { dateToMonthId } from "../utils.ts";
import { blocksOf } from "./batches/blocks.ts";
import { ClosedMonths } from "./closed-months.ts";
import { companyOf } from "./company.ts";
import { copyFor } from "./contexts/records.ts";
import { UzavierkyIndex } from "./month-index.ts";
import { closingEnds } from "./run.ts";

/** Of these the claims are made: diagnoses, performances, given drugs. */
const claimedSections = ["vd", "vv", "pl"];
const claimedFields = ["count", "qty", "payoff", "typ"];

/** A field that was only visited may show the same in another way. */
function contentOf(section: SectionHelper, name: string): string | number {
  const shown = htmlToText(section.getValueFromField(name)).trim();
  const text = shown || asText(section.getPropertyValueFromField(name));
  const number = Number(text.replace(",", "."));
  return text && Number.isFinite(number) ? number : text;
}

const saidIn = (section: SectionHelper): (string | number)[] => [
  section.getSectionType(),
  codeOf(section),
  ...claimedFields.map((name) => contentOf(section, name)),
];

/** What an insurer is told of a visit, as a text that changes with it. Of a cancelled one, and of none, nothing. */
export function claimOf(hr: Hr | undefined): string {
  if (!hr || sameText(hr.state, hrStates.canceled)) return "";
  const sections = sectionsOf(new HrHelper(hr), ...claimedSections)
    .filter(isReported)
    .sort((a, b) => a.order - b.order);
  return JSON.stringify([formatDay(hr.time ?? ""), billto2ZP(hr.billTo), sections.map(saidIn)]);
}

/** The part of a claim that a reporting copy replaces: day and payer stay those of the visit. */
const performedIn = (claim: string): string => claim && JSON.stringify(JSON.parse(claim)[2]);

/** Whether the month claims a reporting copy that knows nothing of what has changed since `claim`. */
export async function isReportedApart(app: ServerApp, hr: Instance<Hr>, claim: string): Promise<boolean> {
  const performed = performedIn(claimOf(hr));
  if (performed === performedIn(claim)) return false;
  const [item] = await app.models.hr.batchLoadHrReporting([{ id: hr.patientId ?? "", hr }]);
  const copy = copyFor(hr, item?.hrRep);
  return Boolean(copy?.data) && performedIn(claimOf({ ...hr, data: copy?.data })) !== performed;
}

/** Without a diagnosis none of its performances is claimed, whenever the month is closed. */
export const isClaimable = (hr: Hr): boolean => blocksOf(new HrHelper(hr), hr.billTo).length > 0;

/** Of the company whose visit it is. One that is under way has read the visits already, so its end is waited for. */
async function closedMonths(app: ServerApp, hr: Instance<Hr>): Promise<ClosedMonths> {
  await closingEnds();
  return new ClosedMonths(new UzavierkyIndex(companyOf(app, hr.ownerId)));
}

/** The closed month for which the visit was claimed, whatever date it has now. */
export async function claimedFor(app: ServerApp, hr: Instance<Hr>): Promise<string | undefined> {
  return (await (await closedMonths(app, hr)).visits()).get(hr.id);
}

/** The month that was closed without a finished visit: no later closing claims it. */
export async function closedWithout(app: ServerApp, hr: Instance<Hr>): Promise<string | undefined> {
  const month = dateToMonthId(hr.time);
  const isPaid = hr.data?.["vv"]?.length && billto2ZP(hr.billTo) && app.get("qzUnifyDekurzType")(hr);
  if (!month || !isPaid) return undefined;
  const closed = await closedMonths(app, hr);
  const isMissing = (await closed.months()).includes(month) && !(await closed.visits()).has(hr.id);
  return isMissing ? month : undefined;
}
