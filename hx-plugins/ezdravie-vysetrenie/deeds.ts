/*
 * Holds the deeds of the examination plugin, each a function from a job to the list of promises it
 * has started; an empty list means there is nothing to wait for. Most ask the gateway through the
 * job's client and answer through its response. The two searches share showRecords, which turns an
 * answer into HTML for the window.
 */
import type { XmlTree } from "../../lib/xml.ts";
import { billto2ZP } from "../../shared/clever-utils.ts";
import { HrHelper } from "../../shared/hr-helper.ts";
import { escapeHtml, htmlToText } from "../../shared/html-text.ts";
import type { Deed, Job } from "./job.ts";

/** Somebody waits for the answer; the others come beside his work. */
const isAsked = ({ msg }: Job): boolean => msg === "UI_CALL_EVYSETRENIE";

/**
 * Without HTML nothing is sent. The result opens by itself only for somebody who asked for it.
 */
async function showRecords(job: Job, title: string, answer: XmlTree | null, isList = false) {
  const html = await job.client.zoznamVysetreniToHtml(answer, isList);
  if (html) job.response.send((msg) => msg.text(title).html(html).autoOpen(isAsked(job)));
}

async function searchRecords(job: Job): Promise<XmlTree | null> {
  const { data, client, patientId, response } = job;
  const { filter } = data;
  const answer = await client.zoznamVysetreni(patientId, filter);
  // Null is reported in either case, an empty list only to somebody who asked. Otherwise the empty
  // list goes on to showRecords.
  if (answer === null || (isAsked(job) && client.isEmptyZoznamVysetreni(answer))) {
    response.send("Nenašli sa žiadne záznamy");
    return null;
  }
  // A filter by record or by ticket asks for something particular, so the title speaks of one
  // record.
  const isList = !filter?.IDZaznamuVysetrenia && !filter?.IDVymennehoListku;
  await showRecords(job, isList ? "Zoznam vyšetrení" : "Záznam o vyšetrení", answer, isList);
  return answer;
}

export const search: Deed = (job) => [searchRecords(job)];

/**
 * The search starts after the consent has been written; if that fails, it doesn't start.
 */
export const giveConsent: Deed = (job) => [
  job.client.patientZapisSuhlas(job.patientId).then(() => searchRecords(job)),
];

/** Claims would go to the wrong insurer. */
async function checkInsurer({ client, patientId, rc, data, response }: Job): Promise<string> {
  const { code } = client.jruzIdToZp(await client.patientZP(patientId));
  // An insurer that we have no number for counts as "0", so it is reported unless the registry
  // says the same.
  if ((billto2ZP(data.healthInsurance) || "0") !== code)
    response.send((msg) => msg.text(`nesprávna ZP, evidovaný u: ${code}`).important(), `${rc}|ZlaZP`);
  return code;
}

/**
 * Both start at once, and neither waits for the other.
 */
export const openPatient: Deed = (job) => [searchRecords(job), checkInsurer(job)];

async function showAnswers(job: Job, ticket: string): Promise<XmlTree | null> {
  const { client, patientId, response } = job;
  const answer = await client.zoznamVysetreniPreVymennyListok(patientId, ticket);
  const about = `VL=${escapeHtml(ticket)}`;
  if (client.isEmptyZoznamVysetreni(answer)) response.send(`Nebolo nájdené vyšetrenie podľa ${about}`);
  else await showRecords(job, `Vyšetrenía pre ${about}`, answer);
  return answer;
}

/** What was found about the patient's exchange ticket. */
export const searchByTicket: Deed = (job) => {
  // There may be no such section; the ticket is then empty and nothing is searched.
  const od = (new HrHelper(job.data["session"]).getSectionsByType("od") || [])[0];
  const ticket = htmlToText(od?.getValueFromField("id")).trim();
  // A ticket alone isn't enough: the reason has to be "V" as well.
  return ticket && od?.getPropertyValueFromField("reason") === "V" ? [showAnswers(job, ticket)] : [];
};

/** The message as it would be written, for who looks for a mistake in it. */
export const showXml: Deed = ({ client, data, response }) => {
  // Escaped so that the window shows the tags as text instead of reading them as markup.
  const xml = escapeHtml(client.getVysetrenieXml(data["session"], true));
  const style = "width: 65vw; height: 85vh; margin: 0; overflow: auto; white-space: pre-wrap";
  const body = `<pre tabindex="0" style="${style}">${xml}</pre>`;
  response.send((msg) => msg.text("eVyšetrenie - view XML").dialog({ body, hasCancel: false }).autoRemove());
  return [];
};
