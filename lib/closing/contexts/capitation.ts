import { billto2ZP } from "../../../shared/clever-utils.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { Capitation, LogEntry } from "../../info/types.ts";
import type { FileMap, LogBulkBuilder, LogEvent, LogItem, ReportedPatient } from "../types.ts";
import { DavkaLogBased } from "./logs.ts";

/** Whom the practice's doctors capitate at the end of the month, and whose capitation began or ended in it. */
export class DavkaKapStav extends DavkaLogBased {
  protected readonly batch = "748n";
  protected readonly infoKey = "kapLog";
  protected readonly sectionId = "kp";
  #state!: LogBulkBuilder;
  #diff!: LogBulkBuilder;
  /** Doctors who are paid for the month already, by the IČO that their practice had then. */
  #paid: ReadonlyMap<string, string> = new Map();

  protected get told(): LogBulkBuilder {
    return this.#diff;
  }

  override async prepare(): Promise<void> {
    await super.prepare();
    this.#state = this.createBuilder();
    this.#diff = this.createBuilder();
    this.#paid = await this.masterState.closed.capitatedElsewhere(this.monthId);
    for (const [lekar, ico] of this.#paid) {
      if (!this.company.owns(lekar)) continue;
      const known = `kapitácia je už vykázaná pod IČO ${ico}, preto sa nevykáže znova`;
      this.#diff.addError(known, undefined, this.company.configHelper.getLekarNameFromCode(lekar), 0);
    }
  }

  protected override claims(lekar: string | undefined): boolean {
    return super.claims(lekar) && !this.#paid.has(lekar ?? "");
  }

  override async make(): Promise<void> {
    await super.make();
    await this.#diff.finito();
    await this.#state.finito();
  }

  /** Also when nobody seems to hold him: what is known by his code may come from the card without any visits. */
  protected override leaveOut(patient: ReportedPatient): void {
    const advice = "Opravte kód pacienta, alebo zmažte kartu, ktorá je navyše.";
    this.tell(patient, `rovnaký kód pacienta má aj iná karta, preto sa táto nevykáže. ${advice}`);
  }

  protected override payerOf(item: LogItem, holder: Capitation): Promise<Capitation["zp"]> {
    return this.masterState.patients.payerIn(this.monthId, item, holder);
  }

  protected override async report(item: LogItem, log: LogEntry[], holder: Capitation): Promise<void> {
    const { monthId } = this;
    const last = log.findLast(({ d }) => this.monthOf(d) <= monthId);
    if (holder.lekar && this.claims(holder.lekar) && last?.s === "kp") {
      await this.#state.addEvents(item, "state", this.#insured([last]), log);
      await this.#compareInsurers(item, holder);
    }
    const changes = this.#changes(log);
    await this.#diff.addEvents(item, "diff", this.#insured(changes), log);
    const [ended] = this.own(changes);
    if (item.data && ended?.s === "xkp" && !billto2ZP(ended.zp) && billto2ZP(item.data.billTo))
      this.tell(item.data, "zrušenie kapitácie sa nevykáže, lebo dekurz nemá poisťovňu");
  }

  /** The others are nothing to an insurer. */
  #insured(events: LogEvent[]): LogEvent[] {
    return this.own(events).filter(({ zp }) => billto2ZP(zp));
  }

  /** The batch lists him with the insurer of his capitation, and the invoice bills that of his card. */
  async #compareInsurers(item: LogItem, holder: Capitation): Promise<void> {
    const [listed, billed] = [billto2ZP(holder.zp), billto2ZP(await this.payerOf(item, holder))];
    // Without any he is told already.
    if (!item.data || billed === null || listed === billed) return;
    const nameOf = (zp: string | false | null) => (zp ? `ZP ${zp}` : "žiadna");
    const found = `kapitácia: ${nameOf(listed)}, karta pacienta: ${nameOf(billed)}`;
    const advice = "Je potrebné zapísať novú kapitáciu odo dňa, keď sa poisťovňa zmenila.";
    this.tell(item.data, `${found}. ${advice}`);
  }

  /** Changes go by the month of the visit on which they were written, whenever they hold from. */
  #changes(log: LogEntry[]): LogEvent[] {
    const { monthId } = this;
    const current = log.findLast(({ dHr }) => this.monthOf(dHr) === monthId);
    if (!current) return [];
    const events: LogEvent[] = [current];
    const previous = log.findLast(({ dHr = "" }) => dHr < (current.dHr ?? ""));
    if (previous?.s === "kp" && current.s === "kp" && !sameText(previous.zp, current.zp)) {
      // He changed his insurer: the old one hears of it, too.
      const { ownerId, zp } = previous;
      events.push({ ...current, s: "xkp", ...(ownerId && { ownerId }), ...(zp && { zp }) });
    }
    return events;
  }

  override async close(): Promise<void> {
    this.addPrintData(this.#diff, "", this.#state.toDataFile().globalErrors);
  }

  override async toFiles(): Promise<FileMap> {
    const { files, postproc } = await super.toFiles();
    for (const builder of [this.#state, this.#diff]) {
      const more = builder.toFiles();
      Object.assign(files, more.files);
      postproc.push(...more.postproc);
    }
    return { files, postproc };
  }
}
