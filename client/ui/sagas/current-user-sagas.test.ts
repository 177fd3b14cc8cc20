import { runSaga } from "redux-saga";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { Workflows } from "../../../test/workflows.ts";
import { NavigationRefused, router } from "../commands/router.ts";
import { Store } from "../features/store-adaptor.ts";
import { workSagaCuLogout } from "./current-user-sagas.ts";
import { guarded } from "./saga-helpers.ts";

const ui = new Workflows();
beforeAll(() => ui.start());
afterAll(() => ui.stop());

it("who stays with an unfinished template stays logged in, and is told of no fault", async () => {
  vi.spyOn(router, "navigate").mockRejectedValueOnce(new NavigationRefused("refused"));
  const io = { dispatch: ui.dispatch as never, getState: () => Store.instance.getState() };
  expect(await runSaga(io, guarded, workSagaCuLogout).toPromise()).toBe(false);
  expect(ui.messages()).toEqual([]);
});
