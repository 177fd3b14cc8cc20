/*
 * Checks through a small model of its own, whose delete hook calls the log, that a deletion leaves
 * one entry with the user and time, and that a failing log doesn't fail the deletion.
 */
import { expect, it } from "vitest";
import { defineModel } from "../../../lib/rest/index.ts";
import { startRestApp } from "../../../test/rest-app.ts";
import { deleteLog } from "./model.ts";

const note = defineModel<{ text: string }>({
  name: "note",
  plural: "notes",
  database: "ambdata",
  tag: "note",
  hooks: { afterDelete: (ctx) => ctx.app.models.deleteLog.logDeletion(ctx) },
});

it("notes what was deleted, when and by whom", async () => {
  const rest = await startRestApp({ models: [deleteLog, note], withAccounts: true });
  try {
    const { userId } = await rest.loginAs("sestra");
    const { body } = await rest.post("/notes", { text: "a" });
    const before = new Date().toISOString();
    expect((await rest.delete(`/notes/${body.id}`)).status).toBeLessThan(300);
    const [entry, ...others] = await rest.models.deleteLog.find();
    expect(others).toEqual([]);
    expect(entry).toMatchObject({
      loopbackModel: "del-log",
      docId: body.id,
      model: "note",
      userId,
      username: "sestra",
    });
    // ISO strings in UTC sort as text in the order of time, so no dates need to be parsed.
    expect(entry!.time >= before).toBe(true);

    const { body: second } = await rest.post("/notes", { text: "b" });
    // The log writes through this same model object, so its next entry fails; the document's
    // deletion has to succeed all the same.
    rest.models.deleteLog.create = () => Promise.reject(new Error("no space left"));
    expect((await rest.delete(`/notes/${second.id}`)).status).toBeLessThan(300);
  } finally {
    await rest.close();
  }
});
