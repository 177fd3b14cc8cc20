/*
 * Sends a print's data over a cut connection, changes the endpoint's identity, restores the
 * connection and looks at the requests that were written. The repeated one has to keep the patient
 * code and the identity that the action carried.
 */
import { afterEach, beforeEach, expect, it } from "vitest";
import { Workflows } from "../../../test/workflows.ts";
import { environment } from "../libs/environment.ts";
import { sagaPatientInfoUpdate } from "../reducers/patient.ts";
import { configureEndpoint } from "./apis/endpoint.ts";

environment.debug = false;

let ui: Workflows;
beforeEach(async () => {
  ui = await new Workflows().start();
});
afterEach(() => ui.stop());

it("remembers a print for its own doctor, though the connection was lost and another one is chosen", async () => {
  ui.server.answers.set("PUT patientInfos/byCode", null);
  ui.server.writes = "cut";
  const data = { print: { "zaznam-vysetrenia": { posTop: 61.5 } } };
  ui.dispatch(sagaPatientInfoUpdate({ data, patientCode: "code-p1", identity: "A@P" }));
  const sent = () => ui.server.writesTo("patientInfos/byCode?");
  await ui.until(() => ui.messages().length > 0);
  // A repeat that took its identity from the endpoint would now go out as B@P, and the set below
  // would hold two.
  configureEndpoint({ identity: "B@P" });
  ui.server.writes = "normal";
  await ui.until(() => ui.messages().length === 0);
  expect(sent().length).toBeGreaterThan(1);
  expect(sent().at(-1)?.path).toContain("patientCode=code-p1");
  expect(new Set(sent().map(({ headers }) => headers["identity"]))).toEqual(new Set(["A@P"]));
});
