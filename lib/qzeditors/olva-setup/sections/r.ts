/*
 * Builds the drug prescription and a variant that the patient pays in full. Small readers over the
 * section data decide which fields are shown, and calculations tie the fields together: the dosage
 * can supply the number of packages, the drug and packages give the amount to pay, and the repeat
 * count gives the last withdrawal date. The variant first constructs the ordinary prescription and
 * then replaces only its payment field.
 */
import { asNumber, asText, isOn, sameText } from "../../../../shared/scalar.ts";
import type { SectionData } from "../../data/index.ts";
import {
  DAYS,
  Field,
  FieldDate,
  type FieldInput,
  FieldMedicationSchedule,
  FieldN,
  FieldR,
  FieldSwitchLogical,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { FieldPrescribed } from "../prescribed-item.ts";
import {
  _getOpakovanyReceptDateLast,
  _validateOpakovanyRecept,
  _validateRecommendation,
  repeatCountIn,
} from "../prescription-checks.ts";
import {
  insurerAnswer,
  paidByPatient,
  recommendation,
  updateRecommendation,
} from "../prescription-fields.ts";
import { chosen, hasText, plainText, propValue } from "../rules.ts";

/**
 * Together with isGeneric this picks between two switches: a drug without gp shows atc, a drug
 * with gp shows noReplacement, and anything else shows neither.
 */
const isDrug = (data: SectionData) => sameText(data["id"]?.ids?.["classid"], "liek");
const isGeneric = (data: SectionData) => isOn(data["id"]?.props?.["gp"]);
/**
 * A count of 1 is a single prescription, so the default of 1 keeps repeatAfter and repeatLast
 * hidden.
 */
const isRepeated = (data: SectionData) => repeatCountIn(data) > 1;

/** Who writes "30 tbl" doesn't mean thirty packages. */
const CONTENTS = /^(?:tbl|tab|cps|kaps|tob|amp|(?:ml|mg|g)(?!\p{L}))/iu;

/** The wizard's answer carries the number of packages through the dosage to its own field. */
function takePackages(data: SectionData): FieldInput {
  // Returns undefined when the dosage carries no number of packages, as after dropPackages has
  // removed it.
  const packages = data["schedule"]?.props?.["pocetBaleni"];
  return asText(packages) === "" ? undefined : (packages as string | number);
}

/**
 * Counterpart of takePackages: once qty changes, the number held in the schedule is removed so
 * that it can't compete with the qty field. With pocetBaleni 3, qty takes 3 and the schedule keeps
 * its other props.
 */
function dropPackages({ schedule }: SectionData): FieldInput {
  // Tests for the key, not its value, so an empty pocetBaleni is removed too. With no such key
  // there is nothing to change, which lets the mutual calculation of qty and schedule come to
  // rest.
  if (!schedule?.props || !("pocetBaleni" in schedule.props)) return undefined;
  const { pocetBaleni: _taken, ...props } = schedule.props;
  // Builds new objects, leaving the schedule it was given unchanged.
  return { ...schedule, props };
}

/** NaN for a text that is no number. */
const readPrice = (value: unknown) => Number(asText(value).replace(/\s/g, "").replace(",", "."));

/**
 * Prefers the qty property and falls back to the field's plain text when that property is falsy.
 */
const quantityIn = (data: SectionData) => propValue(data, "qty") || plainText(data, "qty");

/**
 * Multiplies the copayment per package by the number of packages. A drug with dpl "1,50" and qty
 * "2" gives 3. With no dpl at all, or with qty empty, the total is 0 and no error is raised.
 */
function totalCopayment(data: SectionData, field: FieldR): FieldInput {
  const copayment = data["id"]?.props?.["dpl"];
  if (copayment === undefined || !hasText("qty")(data)) return 0;
  const price = readPrice(copayment);
  const quantity = readPrice(quantityIn(data));
  // The product is NaN when either factor is, so one test covers both. The field is then emptied
  // so that no outdated total remains, and the error names the price first even if the quantity is
  // unreadable too.
  if (!Number.isNaN(price * quantity)) return price * quantity;
  field.setValue("");
  field.setError(
    Number.isNaN(price)
      ? 'Chýbajúci údaj "doplatok za liek". Nie je možné určiť celkový doplatok.'
      : 'Hodnota "počet balení" nie je platné číslo.',
  );
  return undefined;
}

/**
 * Full price for the patient who pays for everything: cena 5 with 3 packages gives 15, and a drug
 * without cena gives 0. Unlike totalCopayment it sets no error on the field.
 */
function totalPrice(data: SectionData): number {
  const price = data["id"]?.props?.["cena"];
  return price === undefined ? 0 : asNumber(price) * asNumber(quantityIn(data));
}

/**
 * Gives an empty text for a single prescription, which has no later withdrawal. For a repeated
 * one, a date already entered is left alone by returning undefined, unless force asks for a new
 * calculation.
 */
function lastWithdrawal(data: SectionData, field: FieldDate, force: boolean): Date | "" | undefined {
  if (!isRepeated(data)) return "";
  if (!force && hasText("repeatLast")(data)) return undefined;
  // The date is worked out from the parent section, so a field not yet attached to one yields no
  // date.
  return field.parent && _getOpakovanyReceptDateLast(field.parent, data);
}

export class SectionRecept extends Section {
  constructor() {
    const { recommendedBy, recommendedDate, untilDate } = recommendation();
    // The qty and schedule fields calculate from each other, through takePackages and
    // dropPackages, so change the two together. payoff is locked because its value comes from id
    // and qty. repeatLast recalculates on repeatCount only; repeatLast, force and forceReason are
    // marked dontCopy.
    super("r", "Recept", "", [
      new FieldPrescribed("id", "", "", ["liek", "atc", "potravina"], "@liek @atc @potravina ", "kod")
        .expandHistory("r")
        .highlight("bold"),
      new FieldMedicationSchedule(
        "schedule",
        "dávkovanie",
        "odporúčané užívanie liečiva",
        "davkovanie",
      ).setCalc(["qty"], dropPackages),
      new FieldN("qty", "počet balení")
        .notIn(CONTENTS)
        .onNextLine()
        .setDefault(1)
        .setCalc(["schedule"], takePackages),
      new FieldR("payoff", "doplatok celkom").setLock().setCalc(["id", "qty"], totalCopayment),
      new FieldSwitchLogical(
        "atc",
        "cez ATC",
        "áno znamená, že sa liek aj v prípade neurčenom zákonom predpíše genericky",
      ).showIf((data) => isDrug(data) && !isGeneric(data)),
      new Field(
        "instruction",
        "inštrukcie",
        "odkaz lekára pre pacienta ohľadne užívania liečiva, pipou(|) sa oddelí inštrukcia pre lekárnika viete takto prepisat Exp. orig. No. na Exp. amp. orig. No.",
      ),
      recommendedBy.onNextLine(),
      recommendedDate,
      untilDate,
      new FieldSwitchLogical(
        "noReplacement",
        "zákaz vydania náhrady",
        "je potrebné do dekurzu pridať jednu alebo viac sekcií r-zl",
      ).showIf((data) => isDrug(data) && isGeneric(data)),
      new FieldN("repeatCount", "opakovaní").setDefault(1),
      new FieldN("repeatAfter", "dní medzi výberom").measuredIn(DAYS).setDefault(30).showIf(isRepeated),
      new FieldDate("repeatLast", "posledný výber")
        .ahead()
        .showIf(isRepeated)
        .dontCopy()
        .setCalc(["repeatCount"], lastWithdrawal)
        // The insurer has a registered one as it was.
        .followsTime((data) => !hasText("barcode")(data)),
      paidByPatient(),
      new FieldSwitchLogical(
        "force",
        "vynútený zápis",
        "umožňuje zápis záznamu bez ohľadu na výsledok kontrol, výnimkou je iba prípad, kedy závažnosť varovania z kontroly je ODMIETNUTIE",
      ).dontCopy(),
      new Field("forceReason", "dôvod v.z.").dontCopy().showIf(chosen("force", 1)),
      ...insurerAnswer(),
    ]);
    this.addActions(updateRecommendation)
      .setHistoryActions([
        {
          label: "stornovať recept",
          action: "createCbInsertXR",
          isAvailable: hasText("barcode"),
          // Cancelling is offered only once the prescription has a barcode, which identifies it
          // here. The payload is a list with one entry, and opakovany tells whether the count was
          // above 1.
          payload: (data) => [{ barcode: plainText(data, "barcode"), opakovany: isRepeated(data) }],
        },
      ])
      .validate([_validateRecommendation, _validateOpakovanyRecept]);
  }
}

/**
 * Everything set up by SectionRecept's constructor is in place before _modify runs, so a change to
 * the ordinary prescription's fields reaches this one as well.
 */
export class SectionReceptVlastnaUhrada extends SectionRecept {
  constructor() {
    super();
    this._modify(
      "r-p",
      "Recept hradený pacientom",
      "Týmto receptom lekár umožní pacientovi, aby si zakúpil na vlastné náklady liečivo",
      (fields) => {
        const payoff = new FieldR("payoff", "úhrada celkom").setLock().setCalc(["id", "qty"], totalPrice);
        // The list is edited in place, keeping the new field where the old one stood. The base
        // section must have a field named payoff: otherwise findIndex gives -1 and splice would
        // replace the last field instead.
        fields.splice(
          fields.findIndex(({ name }) => name === "payoff"),
          1,
          payoff,
        );
      },
    );
    this.searchKeywords("priama úhrada");
  }
}
