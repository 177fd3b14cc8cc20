/*
 * Drives the files toolbox in a real page, with one practice and one window shared by all the
 * tests. Each test opens a gallery through the store, works on it with keys, drops or clicks, and
 * reads the outcome back from the store rather than from the markup. Uploads go on after the event
 * that started them, so their results are polled. Every test leaves the toolbox closed, and the
 * next one starts from there.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import type { Gallery, GalleryConfig } from "../../../../lib/qzeditors/fields/index.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  // Functions given to evaluate run in the page and can't see this module's imports, so the app's
  // own selectors and action are hung on window.ui for them.
  const content = `
    import { selMessagesItems } from "/reducers/messages.ts";
    import { selToolboxFiles, toolboxShow } from "/reducers/toolbox.ts";
    Object.assign(window.ui, { selMessagesItems, selToolboxFiles, toolboxShow });
  `;
  await doctor.page.addScriptTag({ type: "module", content });
  // An inline module runs asynchronously, so the added tag alone doesn't mean that the functions
  // are there.
  await doctor.page.waitForFunction(() => window.ui["toolboxShow"]);
  // From now on choosing a file is the test's affair.
  doctor.page.on("filechooser", () => {});
});
afterAll(async () => {
  await practice.close();
  // Compared after closing, so that what was gathered during any of the tests counts.
  expect(doctor.faults).toEqual([]);
});

async function open(config: Partial<GalleryConfig>, ...paths: string[]): Promise<void> {
  // With the "local" saver files end up in the page's localStorage, under keys that begin with
  // "g/". The limit of 4 is what the drop of several files runs into.
  const files: Gallery = {
    config: {
      readonly: false,
      saver: { fn: "local", prefix: "g", thumb: true },
      validator: null,
      count: 4,
      ...config,
    },
    files: paths.map((path) => ({ path })),
  };
  await doctor.dispatch("toolboxShow", { files });
  // Keys go to whatever has the focus, so no test may press one before the toolbox has it.
  await doctor.page.waitForFunction(() => document.activeElement?.matches(".toolbox"));
}
const gallery = (): Promise<Gallery | false> =>
  doctor.page.evaluate(() => window.ui["selToolboxFiles"](window.ui["Store"].instance.getState()));
const names = async (): Promise<string> => {
  // An empty gallery gives an empty string, which keeps it apart from "closed".
  const shown = await gallery();
  return shown ? (shown.files ?? []).map(({ path }) => path.split("/").at(-1)).join(" ") : "closed";
};
const actions = () => doctor.page.locator(".files-panel footer .button").allInnerTexts();

/** The files fall onto the place with that number. */
const drop = (place: number, ...dropped: [name: string, type: string][]): Promise<void> =>
  doctor.page.evaluate(
    async ([index, all]) => {
      const dataTransfer = new DataTransfer();
      // It has to be a real picture, because making the thumbnail decodes it.
      const picture = await new OffscreenCanvas(8, 8).getContext("2d")!.canvas.convertToBlob();
      for (const [name, type] of all)
        dataTransfer.items.add(new File([type ? picture : "text"], name, { type }));
      const target = document.querySelectorAll(".files-panel li button")[index];
      target!.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
    },
    [place, dropped] as const,
  );

it("takes several files at once, and is put in order and emptied by keys, its own only while it is open", async () => {
  await open({}, "hx://a", "hx://b");
  // x.png replaces a, on whose place the files fall. y.txt and z.png go behind b, which makes
  // four, so late.png finds no room and is left out.
  await drop(0, ["x.png", "image/png"], ["y.txt", ""], ["z.png", "image/png"], ["late.png", "image/png"]);
  await expect.poll(names).toBe("x.png b y.txt z.png");
  const { files, deleted } = (await gallery()) as Gallery;
  // Replacing a file, unlike removing one, doesn't put the old path among the deleted.
  expect(deleted).toBeUndefined();
  expect(files?.[0]).toMatchObject({ thumb: "local://g/thumb-x.png", name: "x.png", type: "image/png" });
  // The size is that of the content "text", four bytes.
  expect(files?.[2]).toMatchObject({ path: "local://g/y.txt", thumb: null, size: 4 });
  expect(await doctor.page.locator(".files-panel img").count()).toBe(2);
  expect(await doctor.page.locator(".files-panel li").count()).toBe(4);

  // x.png is first, so its left neighbour is the last: (0 - 1 + 4) % 4 = 3, and it changes places
  // with z.png.
  await doctor.press("Control+ArrowLeft");
  expect(await names()).toBe("z.png b y.txt x.png");
  // The choice stays with the moved file: the first press takes x.png from the end back to the
  // start, the second one past b.
  await doctor.press("Control+ArrowRight", "Control+ArrowRight");
  expect(await names()).toBe("b x.png y.txt z.png");
  await doctor.press("Delete");
  await doctor.page.getByRole("dialog").waitFor();
  // These arrows belong to the dialog. Had the gallery behind it followed them too, y.txt would
  // have been chosen and moved past z.png, leaving "b z.png y.txt".
  await doctor.press("ArrowRight", "Control+ArrowRight", "Enter");
  await expect.poll(names).toBe("b y.txt z.png");
  expect(((await gallery()) as Gallery).deleted).toEqual(["local://g/x.png", "local://g/thumb-x.png"]);

  await doctor.press("Escape");
  expect(await names()).toBe("closed");
  // With the toolbox closed the same keys edit text again: the caret goes between a and b, and
  // Delete takes only b.
  await doctor.press("Alt+h").type("ab").press("ArrowLeft", "Delete");
  expect(await doctor.page.locator(".top-bar [contenteditable]").first().textContent()).toContain("a");
  await doctor.press("Escape");
});

it("adds one file behind the other while the free place is chosen", async () => {
  await open({}, "hx://a");
  await doctor.press("ArrowRight");
  for (const name of ["b.txt", "c.txt"]) {
    // The wait starts together with the key press, since a chooser that opened before it would be
    // missed.
    const [chooser] = await Promise.all([doctor.page.waitForEvent("filechooser"), doctor.press("Insert")]);
    await chooser.setFiles({ name, mimeType: "text/plain", buffer: Buffer.from(name) });
    // The next Insert has to wait until this file has its place, or the order would not be
    // certain.
    await expect.poll(names).toContain(name);
  }
  expect(await names()).toBe("a b.txt c.txt");
  await doctor.press("Escape");
});

it("says so when it was closed before a file had arrived", async () => {
  await open({});
  await doctor.page.evaluate(() => {
    const { Store, toolboxShow } = window.ui;
    // The event bubbles up to the window last, so the gallery closes when the drop has gone
    // through the page but the file isn't stored yet. Listening once keeps later drops from
    // closing anything.
    addEventListener("drop", () => Store.instance.dispatch(toolboxShow(false)), { once: true });
  });
  await drop(0, ["neskoro.png", "image/png"]);
  const said = () =>
    doctor.page.evaluate(() => {
      const { Store, selMessagesItems } = window.ui;
      const items = selMessagesItems(Store.instance.getState());
      return [...items.values()].map(({ text }) => text).join();
    });
  await expect.poll(said).toContain("neskoro.png sa nepriložil");
});

it("only shows what may not be changed, and is closed by a click on its key", async () => {
  await open({ readonly: true }, "hx://a.pdf");
  expect(await actions()).toEqual([expect.stringContaining("Zobraziť / Stiahnuť")]);
  // Delete must change nothing here, and the arrow leads to the place without a file, for which no
  // action is offered.
  await doctor.press("Delete", "ArrowRight");
  expect(await actions()).toEqual([]);
  await drop(1, ["x.png", "image/png"]);
  // A drop that is ignored leaves nothing to wait for, so a wrongly accepted file gets some time
  // to show up.
  await doctor.press().pause(200);
  expect(await names()).toBe("a.pdf");
  await doctor.page.getByRole("button", { name: "Esc Zavrieť" }).click();
  expect(await names()).toBe("closed");
});
