import type { Page } from "playwright-core";
import { content, type DemoSection } from "../../demo/records.ts";
import type { Practice, PracticeWindow } from "../../test/practice.ts";

export type Area = readonly [width: number, height: number];
/** The name of a state, and the window that shows it when it isn't the first one; a small one has a size of its own. */
export type Scene = string | readonly [name: string, page: Page, area?: Area];
/** Brings the window into one state after another, and names each: then its picture is taken. */
export type Scenes = (place: Place) => AsyncGenerator<Scene>;

/** Whose records these are. */
export const doctor = "A90001020@P90001020101";
export const recordStates = { open: 0, closed: 1, cancelled: 2 };

/** One window in a practice of its own, so that nothing written for another picture stands in it. */
export class Place {
  readonly practice: Practice;
  readonly window: PracticeWindow;
  readonly page: Page;

  constructor(practice: Practice, window: PracticeWindow) {
    this.practice = practice;
    this.window = window;
    this.page = window.page;
  }

  /** The id of a patient of the demo practice. */
  patient(lastName: string): string {
    return this.#patientCalled(lastName).id;
  }

  #patientCalled(lastName: string): Practice["patients"][number] {
    const found = this.practice.patients.find((one) => one.lastName === lastName);
    if (!found) throw new Error(`the demo practice has no ${lastName}`);
    return found;
  }

  /** A record of the doctor, begun an hour ago. */
  async write(lastName: string, sections: DemoSection[], state: keyof typeof recordStates = "open") {
    const { id, code, billTo } = this.#patientCalled(lastName);
    const record: { id: string } = await this.practice.call("POST", `/patients/${id}/hrs`, {
      code,
      billTo,
      ownerId: doctor,
      u: "doktor",
      time: new Date(Date.now() - 3_600_000).toISOString(),
      type: "examination",
      state: recordStates[state],
      data: content(sections),
    });
    return record.id;
  }

  /** Types into the search line and waits for what it finds. */
  async search(text: string): Promise<void> {
    await this.window.press("Alt+h");
    await this.page.waitForFunction(() => document.activeElement?.matches(".editor-single-line"));
    await this.window.press().pause(100).type(text).pause(400);
    await this.page.locator(".search-results :is(.result, p, li)").first().waitFor();
    await this.page.locator(".search-progress").waitFor({ state: "detached" });
  }

  async go(route: string, shown: string): Promise<void> {
    await this.page.evaluate((hash) => {
      location.hash = hash;
    }, `#/${route}`);
    await this.shows(shown);
  }

  async shows(selector: string): Promise<void> {
    await this.page.locator(selector).first().waitFor();
  }

  /** The answer of a dialog or a menu that is closed again. */
  async escape(selector = "[role=dialog], [role=alertdialog]"): Promise<void> {
    await this.window.press("Escape");
    await this.page.locator(selector).waitFor({ state: "detached" });
  }

  /** Another view of the calendar. */
  async view(name: string, shown: string): Promise<void> {
    await this.page.getByRole("button", { name: "Zobrazenie:" }).click();
    await this.page.locator(".actions-dropdown").getByText(name, { exact: true }).click();
    await this.shows(shown);
  }

  /** The window that these keys or clicks open. */
  async opened(act: () => PromiseLike<unknown>): Promise<Page> {
    const opening = this.page.context().waitForEvent("page", { timeout: 90_000 });
    const [page] = await Promise.all([opening, act()]);
    return page;
  }

  async offline(): Promise<void> {
    this.practice.line.cut();
    await this.shows(".top-bar.topBarCritical");
  }
  async online(): Promise<void> {
    this.practice.line.mend();
    await this.shows(".top-bar.topBarNormal");
  }
}
