/*
 * Chooses one of three requests for a filter and sends it through the client. A record id comes
 * before a ticket id, and either of them makes the remaining conditions count for nothing; without
 * them all conditions go into one search. Null means that there can be no records, whereas a
 * failure is thrown, and callers rely on that difference.
 */
import { asText } from "../../../shared/scalar.ts";
import type { ExaminationFilter } from "../../../shared/types/plugin.ts";
import { elementAt, type XmlElement, type XmlTree } from "../../xml.ts";
import { identifier, oids, patientIdentifier } from "../identifiers.ts";
import { allocationNamespace } from "../namespaces.ts";
import { codeOf, nzisCodes } from "../nzis-error.ts";

/** What searches need of the client. */
export interface SearchClient {
  log: { debug(message: string, body: unknown): void };
  /**
   * The patient's id travels beside the body, because the body holds only a placeholder for it.
   */
  send(service: string, body: XmlElement, patientId: string): Promise<XmlTree>;
  /** The provider's national id; false for an unknown one, null when nobody could say. */
  icoToJruzId(ico: string): Promise<string | false | null>;
  /** The same for a department, by its code. */
  pzsToJruzId(code: string): Promise<string | false>;
}

/**
 * Puts the namespace on the outermost element; additional attributes come after it and would
 * replace it if they had the same name.
 */
const request = (name: string, content: XmlElement[], attributes = {}): XmlElement => [
  name,
  content,
  { xmlns: allocationNamespace, ...attributes },
];

/** One record. */
export const fetchExamination = (
  client: SearchClient,
  patientId: string,
  recordId: string,
): Promise<XmlTree> =>
  client.send(
    "DajZaznamOVysetreni_v3",
    request("IdentifikatorZaznamuVysetrenia", [
      identifier("IdZaznamuVysetrenia", recordId, oids.records),
      patientIdentifier("Pacient"),
    ]),
    patientId,
  );

/** The records that answer an exchange ticket; null when the national system doesn't know the ticket. */
export async function findByTicket(
  client: SearchClient,
  patientId: string,
  ticketId: string,
): Promise<XmlTree | null> {
  const body = request("VyhladajZaznamyOVysetreniachPreZiadatela_Request", [
    patientIdentifier("Pacient"),
    ["ExternyIDVymennehoListku", ticketId],
    ["Odporucanie_Odpoved", "VYMENNYLISTOK_VYSLEDOK"],
  ]);
  try {
    // The await is needed here: a promise returned without it would be rejected outside the try,
    // and an unknown ticket would reach the caller as an error.
    return await client.send("VyhladajZaznamyOVysetreniPreZiadatela_v3", body, patientId);
  } catch (error) {
    // Every other code, such as a missing consent, is passed on, so that a refusal isn't taken for
    // an absence of records.
    if (codeOf(error) === nzisCodes.unknownTicket) return null;
    throw error;
  }
}

/**
 * Asked for when the filter names no kinds.
 */
const allKinds = [
  "ZAZNAM_O_ODBORNOM_VYSETRENI",
  "ZAZNAM_O_ZOBRAZOVACOM_VYSETRENI",
  "ZAZNAM_PREPUSTACIA_SPRAVA",
];

/**
 * A code is sent together with the oid of the list it belongs to.
 */
const listed = (name: string, code: string, list: string): XmlElement => [
  name,
  [
    ["codeValue", code],
    ["codingScheme", [["oid", list]]],
  ],
];

/**
 * Looks up the department and the provider first, since either can end the search, and only then
 * builds the body.
 */
async function findByCriteria(
  client: SearchClient,
  patientId: string,
  filter: ExaminationFilter,
): Promise<XmlTree | null> {
  // Numbers become text, so page 2 is "2", and a value of mere spaces counts as not given.
  const wanted = (name: keyof ExaminationFilter) => asText(filter[name]).trim();
  // Gives a list of one element or of none, so that a condition left empty disappears when the
  // list is spread into the body.
  const given = (name: keyof ExaminationFilter, write: (value: string) => XmlElement): XmlElement[] =>
    wanted(name) ? [write(wanted(name))] : [];
  // For conditions whose element has the same name as their key in the filter.
  const plain = (name: keyof ExaminationFilter) => given(name, (value) => [name, value]);

  const code = wanted("OdbornyUtvarPZS");
  // A value that starts with a letter is a code and has to be translated; anything else, such as
  // "9", is taken for the national id. An empty value isn't looked up and adds no condition.
  const department = /^[a-z]/i.test(code) ? await client.pzsToJruzId(code) : code;
  const ico = wanted("PoskytovatelZS");
  // An empty number stays "", which is neither false nor null, so it passes both checks below and
  // adds no condition.
  const provider = ico && (await client.icoToJruzId(ico));
  // Nobody there has written anything; a search without the condition would find everybody's.
  if (department === false || provider === false) return null;
  // Null says that the lookup itself gave no answer. Returning null here would tell the doctor
  // that there are no records, which nobody knows.
  if (provider === null) throw new Error(`Nepodarilo sa overiť poskytovateľa s IČO ${ico}`);

  // Kinds left undefined or null become all three, but an empty list stays empty and sends no
  // kind. Paging and sorting are always sent, each with its own default: a filter with only page 2
  // asks for the second ten, newest first.
  const body = request(
    "ZaznamOVysetreniCriteria_v3",
    [
      ...plain("DatumDo"),
      ...plain("DatumOd"),
      patientIdentifier("Pacient"),
      ...(filter.TypVysetrenia ?? allKinds).map((kind): XmlElement => ["TypVysetrenia", kind]),
      ...given("OdborneZameranie", (focus) => listed("OdborneZameranie", focus, oids.professionalFocus)),
      ...(department ? [identifier("OdbornyUtvarPZS", department, oids.departments)] : []),
      ...(provider ? [identifier("PoskytovatelZS", provider, oids.providers)] : []),
      ...plain("DatumVysetreniaOd"),
      ...plain("DatumVysetreniaDo"),
      ...given("ZdravotnickaOdbornost", (one) => listed("ZdravotnickaOdbornost", one, oids.specialisations)),
      [
        "Strankovanie_Metadata",
        [
          ["VelkostStranky", wanted("pageSize") || "10"],
          ["Index", wanted("page") || "1"],
        ],
      ],
      [
        "Triedenie_Metadata",
        [
          ["Pole", wanted("sortField") || "DatumVytvorenia"],
          ["Typ", wanted("sortType") || "DESC"],
        ],
      ],
    ],
    { "xmlns:xsi": "http://www.w3.org/2001/XMLSchema-instance" },
  );
  client.log.debug("search of examinations: %j", body);
  return client.send("VyhladajZaznamyOVysetreniach_v3", body, patientId);
}

/** The patient's records in the national system; null when there can be none. */
export async function findExaminations(
  client: SearchClient,
  patientId: string,
  filter: ExaminationFilter = {},
): Promise<XmlTree | null> {
  // An empty id counts as not given and lets the next kind of search have its turn.
  const { IDZaznamuVysetrenia: recordId, IDVymennehoListku: ticketId } = filter;
  if (recordId) return fetchExamination(client, patientId, recordId);
  if (ticketId) return findByTicket(client, patientId, ticketId);
  return findByCriteria(client, patientId, filter);
}

/**
 * True for null, for an answer without the outer element and for one whose outer element holds no
 * record.
 */
export const isWithoutExaminations = (answer: XmlTree | null): boolean =>
  !elementAt(answer ?? undefined, "all_compositions", "content");
