import type { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { CallOptions, Model } from "../../../lib/rest/index.ts";
import { followsCard } from "../../../shared/clever-data.ts";
import { hrStates } from "../../../shared/cs.ts";
import { sameText } from "../../../shared/scalar.ts";
import { localIso } from "../../../shared/time-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { readStored } from "./query.ts";

/** What a new visit has from the patient's card: as whom, and by whom it is claimed. */
type Card = Pick<Hr, "code" | "billTo">;

/** A patient's card has got another insurer, or another identifier. */
export interface NewCard {
  patientId: string;
  former: Card;
  card: Card;
}

/** By patient, the present one last. */
const cards = new Map<string, Card[]>();

const isSame = (one: Card, other: Card): boolean =>
  sameText(one.code, other.code) && sameText(one.billTo, other.billTo);

/** He may have got back what he had before. */
function noteChange({ patientId, former, card }: NewCard): void {
  const earlier = [...(cards.get(patientId) ?? []), former];
  cards.set(patientId, [...earlier.filter((one) => !isSame(one, card)), card]);
}

/** As whom a visit is claimed that still has what the card said before; nothing for one that keeps its own. */
function newCardOf(record: Partial<Hr>): Card | undefined {
  const known = cards.get(record.patientId ?? "") ?? [];
  const card = known.at(-1);
  return card && !isSame(card, record) && followsCard(record, known) ? card : undefined;
}

/** A window that hasn't heard of the change yet saves its visit with the former card, or even closes it. */
export function takeNewCard(saved: Partial<Hr>, stored: Partial<Hr> = {}): void {
  const wasOpen = stored.state === hrStates.open;
  const record = { ...stored, ...saved, ...(wasOpen && { state: hrStates.open }) };
  if ("billTo" in saved || "code" in saved) Object.assign(saved, newCardOf(record));
}

/** His visits of today that are still open go on with the card. */
export async function changeCard(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  change: NewCard,
  options?: CallOptions,
): Promise<void> {
  noteChange(change);
  const today = localIso(new Date()).slice(0, 10);
  const query = { examinedFrom: today, examinedUntil: today, patientId: change.patientId };
  for await (const records of readStored(hr, query)) {
    for (const { _id: id } of records)
      await turns.run(id, async () => {
        const record = await hr.findById(id);
        const card = record && newCardOf(record);
        if (card) await hr.updateAttributes(id, card, options);
      });
  }
}
