/** What a doctor reads who changes a visit whose prescriptions the insurer has. */
import { readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { DekurzJSON, Hr, SectionEntry } from "../../../shared/types/record.ts";
import { content, r, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { InsuredPractice, shown } from "../../../test/insurers.ts";
import type { UserWindow } from "../../../test/server-process.ts";
import { shareForTries } from "../../../test/tries.ts";

/**
 * Notices outlive the test that caused them, so the order of the tests matters: what is told about
 * Novin at the end of the visit that stayed open is expected again, behind Perinin, in the test
 * after it.
 */
let practice: InsuredPractice;
/**
 * Replaced whenever a test restarts the server. `save` takes it as a default value, which is
 * evaluated at the call, so later saves go through the new window.
 */
let doctor: UserWindow;

shareForTries(async () => {
  practice = await InsuredPractice.open({ "vszp-predpis": {}, "vszp-recovery": {}, "blo-predpis": {} });
  doctor = await practice.server.openWindow("doktor");
  return () => practice.remove();
});

/**
 * The defaults are the form the insurer registers first. A later `dose("9-9-9")` differs from
 * "0-1-0" and counts as rewritten, while another `propCena` does not.
 */
const drug = (name: string, schedule = "0-1-0", code = "0001"): SectionDraft =>
  r("", schedule, { id: [`${name} | tbl`, { id: code, idClassid: "liek", propCena: "2.50" }] });

/**
 * Returns the record as stored after the close, with the barcode when the insurer gave one. The
 * records share one patient, which matters because cancellations are looked up in the other
 * records of the same patient.
 */
const close = async (...sections: SectionDraft[]): Promise<Hr & { data: DekurzJSON }> => {
  const record = await practice.write(doctor, "Dubový", ...sections);
  return (await practice.close(doctor, record)).stored as Hr & { data: DekurzJSON };
};
/**
 * A missing barcode becomes the text "undefined", so an expectation built from it fails instead of
 * matching any line as an empty text would.
 */
const barcodeOf = (entry: SectionEntry | undefined) => String(entry?.value["barcode"]?.value);

/** Saves the record as a window does, with changed content. */
const save = (record: Hr, change: (data: DekurzJSON) => void, window = doctor): Promise<Hr> => {
  // The change works on a copy, so the caller's record keeps its first form and changes don't add
  // up from save to save. Saving the same record with an empty change therefore undoes whatever
  // was saved before.
  const data = structuredClone(record.data ?? {}) as DekurzJSON;
  change(data);
  return window.call("PUT", `/patients/${record.patientId}/hrs/${record.id}`, { ...record, data });
};
const dose = (value: string) => (data: DekurzJSON) => {
  for (const one of data["r"] ?? []) one.value["schedule"] = { value };
};

/**
 * Frames pile up in the window, so the last match is what stands now and the earlier ones show how
 * often something was told.
 */
const messages = () =>
  doctor.frames.filter(({ type, payload }) => type === "MESSAGE" && /notices/.test(payload.id));
/** What the doctor sees now. */
const read = (): string[] => {
  // A text of `true` stands for a message with nothing left to show, and no message at all is read
  // the same way.
  const text = messages().at(-1)?.payload.text ?? true;
  return text === true ? [] : text.split("<br>");
};

/**
 * Compared with `toEqual`, the list has to fit line by line in number and order: `has("a", "b")`
 * fails on a third line as well as on a missing one.
 */
const has = (...texts: string[]) => texts.map((text) => expect.stringContaining(text));

it("says that the insurer has the old form, once, until the change is undone", async () => {
  const record = await close(vd("I10"), drug("Perinin"));
  const barcode = barcodeOf(record.data["r"]?.[0]);
  // Price, comment and priority are not part of what the insurer gets, so this save must add no
  // message. The count at the end of the test would show one.
  await save(record, (data) => {
    for (const { value, props } of data["r"] ?? []) {
      Object.assign(value["id"]?.props ?? {}, { propCena: "9.90" });
      Object.assign(props, { comment: "dôležité", priority: 2 });
    }
  });
  await save(record, dose("9"));
  await expect
    .poll(read)
    .toEqual(has("pôvodnú podobu", `– ${practice.named("Dubový")}, Perinin, ${barcode}`));
  // Still the same outcome for the same item, and the notice is unread, so it isn't told again.
  // Taking the section out turns "changed" into "removed", which is news.
  await save(record, dose("9-9-9"));
  await save(record, (data) => {
    data["r"] = [];
  });
  await expect.poll(read).toEqual(has("Odstránené", `– ${practice.named("Dubový")}, Perinin, ${barcode}`));
  await save(record, () => {});
  await expect.poll(read).toEqual([]);
  // Two texts from five saves: one for the first new dose, one for the removal.
  expect(messages().filter(({ payload }) => payload.text !== true)).toHaveLength(2);
});

it("says that nothing is sent of what comes into a closed visit", async () => {
  const { data: earlier } = await close(vd("I10"), drug("Starin"));
  const record = await close(vd("I10"), drug("Perinin"));
  // The new drug needs a section id that the record doesn't have yet: additions are recognised by
  // code and id, and a shared id would pass for a section that was there before the close.
  const added = content(
    vd(""),
    vd(""),
    drug("Novin"),
    section("r-p", { id: "Vlastnin" }),
    section("xr", { barcode: barcodeOf(earlier["r"]?.[0]) }),
  );
  // Starts from the record as it was closed, so a call without codes takes out whatever the former
  // calls added.
  const write = (...codes: string[]) =>
    save(record, (data) => {
      for (const code of codes) data[code] = [...(data[code] ?? []), ...(added[code] ?? [])];
    });
  await write("r-p");
  await write("r", "r-p");
  await expect.poll(read).toEqual(has("predpíšte v novom dekurze", `– ${practice.named("Dubový")}, Novin`));
  await write("r", "xr");
  await expect
    .poll(read)
    .toEqual(
      has("predpis platí ďalej", `storno predpisu ${barcodeOf(earlier["r"]?.[0])}`, "predpíšte", "Novin"),
    );
  // The cancellation now goes out from a visit of its own. Its success settles the notice about
  // the unsent one, and Novin is left.
  await close(section("xr", { barcode: barcodeOf(earlier["r"]?.[0]) }));
  await expect.poll(read).toEqual(has("predpíšte v novom dekurze", "Novin"));
  // Written once more, it says nothing wrong.
  await write("r");
  await write("r", "xr");
  // Without the drug, its notice matches nothing in the record and is settled. The cancellation
  // stays silent because its barcode counts as cancelled by now.
  await write("xr");
  await expect.poll(read).toEqual([]);
  await write();
  await expect.poll(read).toEqual([]);
});

it("promises nothing any more of what is taken back while the insurer is away, and sends none of it", async () => {
  const { data } = await close(vd("I10"), drug("Platin"), drug("Ruskin"));
  const barcodes = data["r"]?.map(barcodeOf) ?? [];
  await practice.insurers.stop();
  const deleted = await close(vd("I10"), drug("Mazin"));
  await expect.poll(read).toEqual(has("odošlú neskôr", "Mazin"));
  await doctor.call("DELETE", `/hrs/${deleted.id}`);
  await expect.poll(read).toEqual([]);
  const prescribed = await close(vd("I10"), drug("Cakin"));
  // The closes are awaited one after the other, which fixes the order of the notices. The later
  // one is listed first, hence the reversed barcodes below.
  const [cancelled, corrected] = [
    await close(section("xr", { barcode: barcodes[0] as string })),
    await close(section("xr", { barcode: barcodes[1] as string })),
  ];
  await expect.poll(read).toEqual(has("dovtedy platí", ...barcodes.toReversed(), "odošlú neskôr", "Cakin"));
  for (const { id } of [prescribed, cancelled]) await doctor.call("PATCH", "/hrs", { id, state: 2 });
  await expect.poll(read).toEqual(has("dovtedy platí", barcodes[1] as string));
  // Emptying the section ends the promise as well as deleting or cancelling the visit does.
  await save(corrected, (content) => {
    content["xr"] = [];
  });
  await expect.poll(read).toEqual([]);

  const folder = join(practice.server.root, "vszp-recovery");
  // Nobody writes into these records any more.
  for (const name of readdirSync(folder)) utimesSync(join(folder, name), new Date(0), new Date(0));
  await practice.startInsurers();
  await practice.server.stop();
  await practice.startServer();
  doctor = await practice.server.openWindow("doktor");
  // The requests are still in the folder although their notices are gone. After the restart they
  // have to disappear without being sent.
  await expect.poll(() => readdirSync(folder)).toEqual([]);
  const all = await practice.insurers.deeds.registered("vszp");
  const valid = all.filter(({ isCancelled }) => !isCancelled).map(({ barcode }) => barcode);
  // A late registration of Mazin or Cakin would stand behind these two, and a cancellation sent
  // after all would take one of them out.
  expect(valid.slice(-2)).toEqual(barcodes);
  expect(read()).toEqual([]);
});

it("says of what was taken out by mistake and put back what becomes of it", async () => {
  const { data } = await close(vd("I10"), drug("Platin"));
  const barcode = barcodeOf(data["r"]?.[0]);
  await practice.insurers.deeds.behave("vszp", { nonsense: "OK" });
  const unclear = await close(vd("I10"), drug("Stratin"));
  await practice.insurers.stop();
  const waiting = [await close(vd("I10"), drug("Cakin")), await close(section("xr", { barcode }))];
  const told = has("dovtedy platí", barcode, "odošlú neskôr", "Cakin", "možno zaregistrovala", "Stratin");
  await expect.poll(read).toEqual(told);
  // Taking the sections out ends what was promised of the waiting requests, but not the doubt
  // about Stratin: the insurer may have it, whatever the record says.
  for (const record of [unclear, ...waiting])
    await save(record, (content) => {
      for (const code of ["r", "xr"]) delete content[code];
    });
  await expect.poll(read).toEqual(has("možno zaregistrovala", "Stratin"));
  // The kept requests are found again, so the old promises return instead of the advice to
  // prescribe anew. Stratin gets no such advice either, as its uncertain notice still stands.
  for (const record of [unclear, ...waiting]) await save(record, () => {});
  await expect.poll(read).toEqual(told);
  await practice.startInsurers();
  for (const { id } of [unclear, ...waiting]) await doctor.call("PATCH", "/hrs", { id, state: 2 });
  await expect.poll(read).toEqual(has("možno zaregistrovala", "Stratin"));
  const { onDelete } = messages().at(-1)!.payload;
  // Sends back the code and payload that came with the message, which is how the doctor dismisses
  // it.
  doctor.send(onDelete.code, onDelete.payload, doctor.user.ci);
  await expect.poll(read).toEqual([]);
});

it("tells who deletes a whole visit which prescriptions stay valid, until they are cancelled", async () => {
  const remove = ({ id }: Hr) => doctor.call("DELETE", `/hrs/${id}`);
  const cancelled = await close(vd("I10"), drug("Starin"));
  await close(section("xr", { barcode: barcodeOf(cancelled.data["r"]?.[0]) }));
  await remove(cancelled);
  const visit = await close(vd("I10"), drug("Perinin"));
  // Stored anew by another window, and once more in a visit that was cancelled then.
  const { id: _id, _id: __id, _rev, ...copy } = visit;
  const path = `/patients/${visit.patientId}/hrs`;
  // The twin carries the same barcode, yet deleting both records has to leave a single line about
  // it.
  const twin: Hr = await doctor.call("POST", path, copy);
  await doctor.call("POST", path, { ...copy, state: 2 });
  await remove(visit);
  await remove(twin);
  const barcode = barcodeOf(visit.data["r"]?.[0]);
  const told = has("Odstránené z dekurzu", `– ${practice.named("Dubový")}, Perinin, ${barcode}`);
  await expect.poll(read).toEqual(told);
  // A window opened after the deletion has to get the notice too.
  const later = await practice.server.openWindow("doktor");
  await expect.poll(() => shown(later, 0).join()).toContain(barcode);
  await close(section("xr", { barcode }));
  await expect.poll(read).toEqual([]);
});

it("tells of a visit that stayed open, until the old form is cancelled", async () => {
  // Zlin keeps the visit open, with state 0, while Perinin is registered all the same. Rewritten
  // prescriptions are looked for in any state of the record; only additions require a closed one.
  const half = await close(drug("Zlin"), vd("I10"), drug("Perinin"));
  const barcode = barcodeOf(half.data["r"]?.[1]);
  expect([half.state, barcode]).toEqual([0, expect.stringMatching(/^25/)]);
  await save(half, dose("9-9-9"));
  await expect.poll(read).toEqual(has("pôvodnú podobu", barcode));
  await close(section("xr", { barcode }));
  await expect.poll(read).toEqual([]);
  await save(half, dose("8-8-8"));
  // Another one's message comes behind whatever would be said of the first.
  await save(await close(vd("I10"), drug("Novin")), dose("9-9-9"));
  await expect.poll(read).toEqual(has("pôvodnú podobu", "Novin"));
});

it("says nothing again of what was read, and nothing of what still waits", async () => {
  const record = await close(vd("I10"), drug("Perinin"));
  await save(record, dose("9-9"));
  await expect.poll(read).toEqual(has("pôvodnú podobu", "Perinin", "Novin"));
  const { onDelete } = messages().at(-1)!.payload;
  doctor.send(onDelete.code, onDelete.payload, doctor.user.ci);
  await expect.poll(read).toEqual([]);
  // The notice was read moments ago, within the ten minutes of `SITTING`, so another dose brings
  // nothing new for this doctor. The colleague has no notice of his own yet and is told.
  await save(record, dose("9-9-9"));
  const colleague = await practice.server.openWindow("internista");
  await save(record, dose("8-8-8"), colleague);
  await expect.poll(() => shown(colleague, 0)).toEqual(has("pôvodnú podobu"));

  await practice.insurers.stop();
  const waiting = await close(vd("I10"), drug("Cakin"));
  await expect.poll(read).toEqual(has("odošlú neskôr", "Cakin"));
  // Nothing is registered yet, so there is no old form to tell of: Cakin keeps its one promise,
  // and only the added Novsin gets a new line.
  await save(waiting, dose("9-9-9"));
  await save(waiting, (data) => {
    data["r"]?.push(...(content(vd(""), vd(""), drug("Novsin"))["r"] ?? []));
  });
  await expect.poll(read).toEqual(has("predpíšte v novom dekurze", "Novsin", "odošlú neskôr", "Cakin"));
});

it("says of what was sent without an answer that its correction is not sent", async () => {
  await practice.startInsurers();
  await practice.insurers.deeds.behave("vszp", { nonsense: "OK" });
  const record = await close(vd("I10"), drug("Stratin"));
  await practice.insurers.deeds.behave("vszp");
  await expect.poll(read).toContainEqual(expect.stringContaining("Stratin"));
  const { onDelete } = messages().at(-1)!.payload;
  doctor.send(onDelete.code, onDelete.payload, doctor.user.ci);
  await expect.poll(read).toEqual([]);
  const reopened = await save({ ...record, state: 0, grantSave: 1 } as Hr, () => {});
  // The correction keeps the id and place of the old section, so both are compared as one
  // prescription. The status is put back because the notice is meant for sections that are still
  // unanswered and have no barcode; the other code and schedule make it rewritten.
  await save({ ...reopened, state: 1 }, (data) => {
    data["r"] = content(vd("I10"), drug("Novilin", "1-0-0", "0002"))["r"]?.map(({ value }) => ({
      ...record.data["r"]![0]!,
      value: { ...value, status: { value: "2" } },
    })) as SectionEntry[];
  });
  await expect.poll(read).toEqual(has("znova sa neodošlú", `– ${practice.named("Dubový")}, Novilin`));
});

it("says nothing of new prescriptions to a doctor who registers none", async () => {
  await practice.startInsurers();
  const record = await close(vd("I10"), drug("Perinin"));
  await practice.server.stop();
  const file = join(practice.server.root, "config-pzs/P90001020101-A90001020.json");
  // With the insurer switched off, additions are no longer looked for, but changes to what he has
  // registered still are.
  writeFileSync(file, readFileSync(file, "utf8").replace(/"vszp": { "enable": 1/, '"vszp": { "enable": 0'));
  await practice.startServer();
  doctor = await practice.server.openWindow("doktor");
  const written = await save(record, (data) => {
    data["r"]?.push(...(content(vd(""), vd(""), drug("Platin"))["r"] ?? []));
  });
  await save(written, dose("9-9-9"));
  // This notice comes from the last save, so once it is there, the silence about Platin can be
  // checked without waiting blindly.
  await expect.poll(read).toContainEqual(expect.stringContaining(barcodeOf(record.data["r"]?.[0])));
  expect(read().join()).not.toContain("Platin");
});
