/** The services of the national system, behind the gateway. */
import type { Identity, SendRequest } from "../../../lib/ezdravie/gateway.ts";
import { identifier, oids } from "../../../lib/ezdravie/identifiers.ts";
import { childrenOf, parseXml, textAt, writeXml, type XmlElement, type XmlTree } from "../../../lib/xml.ts";
import { fill, isService, judge, type ServiceName } from "./bodies.ts";
import type { Kept, Records } from "./records.ts";
import { Refusal } from "./refusal.ts";
import { department, type Patients, professional } from "./registry.ts";

/**
 * What a service gets once all checks have passed. `body` is parsed from `text`, so both show the
 * same filled-in message; `patient` is empty when the request named nobody.
 */
interface Question {
  body: XmlTree;
  /** As it came, with all values filled in. */
  text: string;
  patient: string;
  identity: Identity | null;
}

/**
 * Entries go in as the XML that was stored, without escaping. With no records only `rm_id` is
 * left, so finding nothing is an answer and not a refusal. The `xsi` prefix has to be declared by
 * whatever document takes this in.
 */
const composition = (records: Kept[]): string =>
  `<rm_id>EN13606</rm_id>${records.length ? `<all_compositions><name xsi:type="SIMPLE_TEXT"><originalText>DefaultComposition</originalText></name>${records.map(({ entry }) => entry).join("")}</all_compositions>` : ""}`;

/** Patients who have to consent before a doctor reads about them, by their registry numbers. */
export interface Consents {
  isMissing(patient: string, doctor: string): boolean;
  write(patient: string, doctor: string): void;
}

export function nationalSystem(patients: Patients, records: Records, consents: Consents) {
  // The filter makes a new array, so `search` may sort and reverse it in place without disturbing
  // the records.
  const ofPatient = (patient: string) => records.all().filter((record) => record.patient === patient);

  /** A page of what the criteria allow, in the order that they ask for. */
  function search({ body, patient }: Question): Kept[] {
    const code = (name: string) => textAt(body, name, "codeValue");
    const id = (name: string) => textAt(body, name, "extension");
    // Both bounds count as inside, and an empty one is open. A time that can't be parsed fails
    // against any bound that is given. The time of writing is cut to its day before it comes here:
    // written at 14:00 on 2026-03-05, it still matches an upper bound of 2026-03-05.
    const isIn = (time: string, from: string, to: string) =>
      (!from || Date.parse(time) >= Date.parse(from)) && (!to || Date.parse(time) <= Date.parse(to));
    const types = childrenOf(body, "TypVysetrenia").map(({ text }) => text);
    // An empty criterion lets every record pass. The department is looked up only for records that
    // passed the earlier conditions, and one that the registry doesn't know refuses the whole
    // search. Of a code such as P90001020101 the characters 020 are compared.
    const found = ofPatient(patient).filter(
      (one) =>
        // No other kind is written here.
        (types.length === 0 || types.includes("ZAZNAM_O_ODBORNOM_VYSETRENI")) &&
        isIn(one.written.slice(0, 10), textAt(body, "DatumOd"), textAt(body, "DatumDo")) &&
        isIn(one.examined, textAt(body, "DatumVysetreniaOd"), textAt(body, "DatumVysetreniaDo")) &&
        [one.specialisation, ""].includes(code("ZdravotnickaOdbornost")) &&
        // A department's code says what it is for.
        [department(one.department).code.slice(6, 9), ""].includes(code("OdborneZameranie")) &&
        [one.department, ""].includes(id("OdbornyUtvarPZS")) &&
        [department(one.department).provider, ""].includes(id("PoskytovatelZS")),
    );
    // Any other field, or none, sorts by the time of writing.
    const by = textAt(body, "Triedenie_Metadata", "Pole") === "DatumVysetrenia" ? "examined" : "written";
    found.sort((one, other) => Date.parse(one[by]) - Date.parse(other[by]));
    if (textAt(body, "Triedenie_Metadata", "Typ") === "DESC") found.reverse();
    const size = Number(textAt(body, "Strankovanie_Metadata", "VelkostStranky"));
    const page = Number(textAt(body, "Strankovanie_Metadata", "Index"));
    // Pages count from 1, after sorting: size 20 and page 2 give the records at 20 to 39. A size
    // of 0 gives an empty page.
    return found.slice(size * (page - 1), size * page);
  }

  // The type demands an entry for each service name. Elements still have to be written as XML,
  // while a string is already the finished answer.
  const services: { [service in ServiceName]: (question: Question) => XmlElement[] | string } = {
    DajZPr_v1({ body }) {
      const { name, code } = professional(textAt(body, "IdZPr", "extension"));
      const person: XmlElement = [
        "PersonData",
        [["PhysicalPerson", [["PersonName", [["FormattedName", name]]]]]],
      ];
      return [["ZdravotnickyPracovnik", [person, ["KodZPr", [["KodZPr", code]]]]]];
    },
    DajOUPZS_v1({ body }) {
      const { name, code } = department(textAt(body, "IdOUPZS", "extension"));
      const unit: XmlElement = [
        "OdbornyUtvarPZS",
        [
          ["NazovUtvaru", name],
          ["KodPZS", [["KodPZS", code]]],
        ],
      ];
      return [["OdbornyUtvarPZS", [["Zariadenie", [unit]]]]];
    },
    DajZP_PrZS_GW_v2({ patient }) {
      const insurer = patients.insurer(patient);
      // Without an insurer the list is empty, and so is the answer.
      return insurer ? [["ZP_PrZS", [identifier("IdZP", insurer, oids.providers)]]] : [];
    },
    DajElIdentifikacnyPredmetPrZS_GW_v2: ({ patient }) => [
      ["ElIdentifikacnyPredmet", [["TypPredmetu", "eID"], identifier("IdPrZS", patient, oids.patients)]],
    ],
    ZapisSuhlasOsobyPrePZS({ patient, identity }) {
      // The check of the card has passed by now, so the identity is there and the consent is kept
      // under the card's owner.
      consents.write(patient, identity?.id_z_pr ?? "");
      return [["ZapisSuhlasu_Response", [["Vysledok", "OK"]]]];
    },
    ZapisZaznamOVysetreni_v3: ({ text, patient }) => [
      identifier("IdLekarskehoVysetrenia", records.keep(text, patient).id, oids.records),
    ],
    DajZaznamOVysetreni_v3({ body, patient }) {
      const id = textAt(body, "IdZaznamuVysetrenia", "extension");
      // Another patient's record gives the same empty composition as an unknown number.
      return composition(ofPatient(patient).filter((record) => record.id === id));
    },
    VyhladajZaznamyOVysetreniPreZiadatela_v3({ body, patient }) {
      const ticket = textAt(body, "ExternyIDVymennehoListku");
      const about = ofPatient(patient);
      // A ticket that was issued but not yet answered is known, so it gets an empty composition;
      // only one that no record of this patient mentions is refused.
      if (!about.some(({ issued, answered }) => issued.includes(ticket) || answered === ticket))
        throw new Refusal("E000001", "Výmenný lístok nebol nájdený", ticket);
      return composition(about.filter(({ answered }) => answered === ticket));
    },
    VyhladajZaznamyOVysetreniach_v3: (question) => composition(search(question)),
  };

  /** The answer to a message that the doctor with this card sends. */
  return (
    { service, content, id_patient: patient = "", identity }: SendRequest,
    card: string,
    time = new Date(),
  ): string => {
    // Has to come first: it narrows the name to one that `services` has.
    if (!isService(service)) throw new Refusal("E100004", "Neznáma služba", service);
    judge(service, content);
    if (content.includes("[[ESID]]") && !patient)
      throw new Refusal("E100003", "Chýba identifikátor pacienta");
    if (patient) patients.check(patient);
    // What is written, the card signs.
    if (service.startsWith("Zapis") && identity?.id_z_pr !== card)
      throw new Refusal("E100005", "Karta patrí inému lekárovi", identity?.id_z_pr);
    // Writing is left out, as nobody could give a consent if that needed one already.
    const isAboutRecords = /^(Daj|Vyhladaj)Zaznam/.test(service);
    if (isAboutRecords && consents.isMissing(patient, identity?.id_z_pr ?? ""))
      throw new Refusal("E900001", "Vyžaduje sa súhlas pacienta");
    // Filled once and used for both parsing and keeping, so that a stored record has the values
    // that the service saw.
    const text = fill(content, identity ?? null, patient, time);
    const answer = services[service]({ body: parseXml(text), text, patient, identity: identity ?? null });
    return typeof answer === "string" ? answer : answer.map((element) => writeXml(element)).join("");
  };
}
