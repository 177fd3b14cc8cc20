/** What doctors elsewhere have written about the cast before the demo practice was installed. */
import { randomUUID } from "node:crypto";
import type { SendRequest } from "../../../lib/ezdravie/gateway.ts";
import { examinationMessage } from "../../../lib/ezdravie/message/index.ts";
import { writeXml } from "../../../lib/xml.ts";
import { demoRows } from "../../code-lists.ts";
import { content, diagnosis, note } from "../../records.ts";
import { departmentId, professionalId } from "./registry.ts";

/**
 * `ago` is in days. Patients are named by last name, which `idOf` turns into a national id. `as
 * const` keeps each diagnosis a pair, so that code and name can be taken apart with their types.
 */
const findings = [
  {
    patient: "Dubový",
    ago: 41,
    doctor: "A91015109",
    found: "Echokardiografia: ľavá komora bez dilatácie, EF 60 %, chlopne bez významnej chyby.",
    diagnosis: ["I10", "Primárna artériová hypertenzia"],
    advice: "Liečba bez zmeny, kontrola o rok.",
  },
  {
    patient: "Cukor",
    ago: 73,
    doctor: "A91050004",
    found: "Citlivosť na nohách zachovaná, reflexy súmerné. Bez známok diabetickej neuropatie.",
    diagnosis: ["E11.9", "Diabetes mellitus 2. typu bez komplikácií"],
    advice: "Kontrola o rok, skôr pri tŕpnutí nôh.",
  },
  {
    patient: "Klenová",
    ago: 38,
    doctor: "A91015109",
    found: "EF 44 %, oproti vlaňajšku mierne zlepšenie.",
    diagnosis: ["I50.0", "Kongestívne zlyhanie srdca"],
    advice: "Pokračovať v liečbe, ECHO o pol roka.",
  },
] as const;

/** The messages by which they came, each with the national id of the doctor who sent it, and when. */
export const earlierFindings = (
  idOf: (lastName: string) => string | undefined,
): { request: SendRequest; card: string; time: Date }[] =>
  findings.map(({ patient, ago, doctor, found, diagnosis: [code, name], advice }) => {
    // Counted back from now, so the findings keep the same age whenever the demo is set up.
    const time = new Date(Date.now() - ago * 86_400_000);
    // `diagnosis` is still the imported function here: the parameter above takes only `code` and
    // `name` out of the field of that name.
    const visit = {
      ts: time.toISOString(),
      time: time.toISOString(),
      data: content([note("o", found), diagnosis(code, name), note("z", advice)]),
    };
    // Characters 1 to 5 of the doctor's code: "A91015109" gives "91015".
    const context = { ispzsInstallId: doctor.slice(1, 6), ehrSystem: "INY-SYSTEM", citlivostVysetrenia: 3 };
    const { displayCode2 = "" } = demoRows("lekar").find(({ id }) => id === doctor) ?? {};
    // The last three characters select the specialisation, here "109".
    const specialisation = demoRows("odbornost").find(({ id }) => id === doctor.slice(-3));
    // Serves both as the sender's identity and as the card returned with the request, so the two
    // agree without a card in the reader.
    const card = professionalId(doctor);
    const identity = {
      id_z_pr: card,
      id_o_u_pzs: departmentId(displayCode2),
      id_spec: specialisation?.["id"] ?? "",
      spec: specialisation?.["displayName"] ?? "",
    };
    // A patient without a national id gets an empty one, which `fill` doesn't put in place of a
    // token.
    const request: SendRequest = {
      service: "ZapisZaznamOVysetreni_v3",
      content: writeXml(examinationMessage(visit, context)),
      id_patient: idOf(patient) ?? "",
      identity,
      id_msg: randomUUID(),
    };
    return { request, card, time };
  });
