/** What the national services take, and what the gateway puts into it on the way. */
import { readFileSync } from "node:fs";
import { XmlDocument, XsdValidator } from "libxml2-wasm";
import type { Identity } from "../../../lib/ezdravie/gateway.ts";
import { oids } from "../../../lib/ezdravie/identifiers.ts";
import { allocationNamespace, consentNamespace, jruzNamespace } from "../../../lib/ezdravie/namespaces.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { localIso } from "../../../shared/time-helper.ts";
import { Refusal } from "./refusal.ts";

/**
 * Children must come in the order given here, each exactly once unless it is wrapped in `optional`
 * or `repeated`.
 */
const element = (name: string, ...children: string[]): string =>
  `<xs:element name="${name}"><xs:complexType><xs:sequence>${children.join("")}</xs:sequence></xs:complexType></xs:element>`;
/**
 * An XSD pattern has to match the whole value. The default asks for at least one character and
 * forbids "[" as the first, so neither an empty value nor a placeholder passes where real data
 * belongs.
 */
const text = (name: string, pattern = "[^\\[].*"): string =>
  `<xs:element name="${name}"><xs:simpleType><xs:restriction base="xs:string"><xs:pattern value="${pattern}"/></xs:restriction></xs:simpleType></xs:element>`;
const typed = (name: string, type: string): string => `<xs:element name="${name}" type="xs:${type}"/>`;
/**
 * `replace` with a string changes the first match alone, so the outer element may repeat while its
 * children keep their own rules.
 */
const repeated = (declaration: string): string =>
  declaration.replace("<xs:element", '<xs:element minOccurs="0" maxOccurs="unbounded"');
const optional = (declaration: string): string =>
  declaration.replace("<xs:element", '<xs:element minOccurs="0"');

/**
 * The brackets are escaped because the result is a pattern: "ESID" matches the literal text
 * [[ESID]].
 */
const placeholder = (name: string): string => `\\[\\[${name}\\]\\]`;
/**
 * Dots of the OID are escaped, as a bare dot in a pattern would match any character. Without
 * `extension` the default pattern of `text` applies.
 */
const identifier = (name: string, oid: string, extension?: string): string =>
  element(name, text("extension", extension), element("root", text("oid", oid.replaceAll(".", "\\."))));
/**
 * The sender must leave the patient's number to the gateway: a body with a real number here is
 * refused.
 */
const patient = (name: string): string => identifier(name, oids.patients, placeholder("ESID"));
const code = (name: string, oid: string): string =>
  element(name, text("codeValue"), element("codingScheme", text("oid", oid.replaceAll(".", "\\."))));
/**
 * The time is likewise a placeholder, so a body has to be judged before `fill` replaces it.
 */
const now = element("Aktualnost_Metadata", text("Datum", placeholder("NOW")));

/**
 * With `elementFormDefault` qualified, nested elements must be in the target namespace too, not
 * just the root.
 */
const schema = (namespace: string, ...elements: string[]): string =>
  `<xs:schema xmlns:xs="http://www.w3.org/2001/XMLSchema" targetNamespace="${namespace}" elementFormDefault="qualified">${elements.join("")}</xs:schema>`;

/**
 * Each top-level element is a possible root, so one schema serves several services.
 */
const registry = schema(
  jruzNamespace,
  element("DajZPr_Request", identifier("IdZPr", oids.professionals), now),
  element("DajOUPZS_Request", identifier("IdOUPZS", oids.departments), now),
  element(
    "DajZP_PrZS_Request",
    element("DajZP_PrZS_Kriteria", text("DatumDo", placeholder("TODAY")), patient("IdPrZS")),
    now,
  ),
  element("DajElIdentifikacnyPredmetPrZS_Request", patient("IdPrZS"), now),
);

/**
 * The patient, the doctor and the start of validity must be placeholders; the sender chooses the
 * sensitivity, the note and who gets access.
 */
const consents = schema(
  consentNamespace,
  element(
    "ZapisSuhlasu",
    text("Citlivost", "[1-5]"),
    text("PlatnyOd", placeholder("NOW")),
    text("Poznamka"),
    text("PodpisanaDohoda", "true|false"),
    text("TypSuhlasu", "O"),
    repeated(
      element("PovolenyPristup", text("TypStrankyEZK", "LAB|LIEK|LPaLP|OAU|OPP|OUP|PHR|PSU|UVLIEK|VVP")),
    ),
    text("SeidPacienta", placeholder("ESID")),
    element(
      "Subjekt",
      text("SeidSubjektu", placeholder("IDZPr")),
      text("TypOidSubjektu", oids.professionals.replaceAll(".", "\\.")),
    ),
  ),
);

/**
 * Search criteria may be left out, but those present must keep this order. Paging and sorting are
 * required, and page size and index start at 1.
 */
const allocation = schema(
  allocationNamespace,
  element(
    "IdentifikatorZaznamuVysetrenia",
    identifier("IdZaznamuVysetrenia", oids.records),
    patient("Pacient"),
  ),
  element(
    "VyhladajZaznamyOVysetreniachPreZiadatela_Request",
    patient("Pacient"),
    text("ExternyIDVymennehoListku"),
    text("Odporucanie_Odpoved", "VYMENNYLISTOK_VYSLEDOK"),
  ),
  element(
    "ZaznamOVysetreniCriteria_v3",
    optional(typed("DatumDo", "date")),
    optional(typed("DatumOd", "date")),
    patient("Pacient"),
    repeated(
      text(
        "TypVysetrenia",
        "ZAZNAM_O_ODBORNOM_VYSETRENI|ZAZNAM_O_ZOBRAZOVACOM_VYSETRENI|ZAZNAM_PREPUSTACIA_SPRAVA",
      ),
    ),
    optional(code("OdborneZameranie", oids.professionalFocus)),
    optional(identifier("OdbornyUtvarPZS", oids.departments)),
    optional(identifier("PoskytovatelZS", oids.providers)),
    optional(typed("DatumVysetreniaOd", "dateTime")),
    optional(typed("DatumVysetreniaDo", "dateTime")),
    optional(code("ZdravotnickaOdbornost", oids.specialisations)),
    element("Strankovanie_Metadata", text("VelkostStranky", "[1-9][0-9]*"), text("Index", "[1-9][0-9]*")),
    element(
      "Triedenie_Metadata",
      text("Pole", "DatumVytvorenia|DatumVysetrenia|TypVysetrenia"),
      text("Typ", "ASC|DESC"),
    ),
  ),
);

/**
 * Examination messages are judged by the library's own schema file, so a change there takes effect
 * here as well.
 */
const message = readFileSync(new URL("../../../lib/ezdravie/message/message.xsd", import.meta.url), "utf8");

/**
 * The schemas are compiled once, when the module loads. Each needs a namespace of its own, because
 * a second one with the same key would replace the first.
 */
const validators = new Map(
  [registry, consents, allocation, message].map((one) => {
    const [, namespace = ""] = /targetNamespace="([^"]*)"/.exec(one) ?? [];
    return [namespace, XsdValidator.fromDoc(XmlDocument.fromString(one))];
  }),
);

/** The root element that each national service takes. */
const roots = {
  DajZPr_v1: "DajZPr_Request",
  DajOUPZS_v1: "DajOUPZS_Request",
  DajZP_PrZS_GW_v2: "DajZP_PrZS_Request",
  DajElIdentifikacnyPredmetPrZS_GW_v2: "DajElIdentifikacnyPredmetPrZS_Request",
  ZapisSuhlasOsobyPrePZS: "ZapisSuhlasu",
  ZapisZaznamOVysetreni_v3: "EHR_EXTRACT",
  DajZaznamOVysetreni_v3: "IdentifikatorZaznamuVysetrenia",
  VyhladajZaznamyOVysetreniPreZiadatela_v3: "VyhladajZaznamyOVysetreniachPreZiadatela_Request",
  VyhladajZaznamyOVysetreniach_v3: "ZaznamOVysetreniCriteria_v3",
} as const;
export type ServiceName = keyof typeof roots;
/**
 * `hasOwn` keeps inherited names such as "toString" from passing as services.
 */
export const isService = (name: string): name is ServiceName => Object.hasOwn(roots, name);

/** Refuses a body that the service's schema doesn't allow: something is missing, unknown or out of order. */
export function judge(service: ServiceName, body: string): void {
  // Malformed XML, a wrong root and a breach of the schema all end in the same refusal, with the
  // cause as its detail.
  try {
    // The document lives in WebAssembly memory; `using` frees it even when validation throws.
    using document = XmlDocument.fromString(body);
    const { name, namespaceUri } = document.root;
    const validator = validators.get(namespaceUri);
    // The validator accepts any top-level element of its schema, so the root is compared
    // separately. Otherwise a `ZaznamOVysetreniCriteria_v3` would pass for
    // `DajZaznamOVysetreni_v3`, which shares its namespace.
    if (name !== roots[service] || !validator)
      throw new Error(`${service} takes no ${name} of "${namespaceUri}"`);
    validator.validate(document);
  } catch (error) {
    throw new Refusal("E100001", "Správa nezodpovedá schéme", (error as Error).message);
  }
}

/** Puts in what only the gateway knows. */
export function fill(body: string, identity: Identity | null, patientId: string, time: Date): string {
  // An empty patient id stays empty instead of becoming "ESID.", and without an identity its
  // values are undefined. Such tokens stay in the body and are refused below.
  const values: { [name: string]: string | undefined } = {
    ESID: patientId && `ESID.${patientId}`,
    NOW: time.toISOString(),
    TODAY: localIso(time).slice(0, 10),
    IDZPr: identity?.id_z_pr,
    PERFORMER: identity?.id_z_pr,
    COMMITTER: identity?.id_z_pr,
    IDOUPZS: identity?.id_o_u_pzs,
    UserContextSpecialization: identity?.id_spec,
    "UserContextSpecialization.display": identity?.spec,
  };
  // Values are escaped because they land in finished XML, where a "&" in a name would break it.
  // Unknown tokens are left as they are for the next check.
  const filled = body.replace(/\[\[([\w.]+)\]\]/g, (token, name) =>
    values[name] ? escapeHtml(values[name]) : token,
  );
  // Looser than the pattern above, so it also finds tokens with other characters, such as [[A-B]].
  // Up to 40 characters go into the refusal; for [[]] that is an empty string, hence the
  // comparison with undefined.
  const [, left] = /\[\[([^\]]{0,40})/.exec(filled) ?? [];
  if (left !== undefined) throw new Refusal("E100002", "Správa obsahuje nevyplnené hodnoty", left);
  return filled;
}
