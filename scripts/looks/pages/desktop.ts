import { join } from "node:path";
import { readOwnPage } from "../../../modules/shell/own-page.ts";
import type { Area, Scene, Scenes } from "../place.ts";

const modules = join(import.meta.dirname, "../../../modules");

interface Shown {
  /** In the folder of the modules. */
  file: string;
  /**
   * Set on `window` before the markup is written, so that its scripts find them from their first
   * line.
   */
  globals?: object;
  /** By channel; the page hears them once it listens. */
  messages?: { [channel: string]: unknown };
  /**
   * Width and height that replace the viewport of the size; without it the window is as large as
   * the main one.
   */
  area?: Area;
}

const server = "http://192.168.1.10:3000/";

/** The windows that the desktop itself opens, with what it tells them. */
const windows: { [name: string]: Shown } = {
  "server neodpovedá": { file: "desktop/servers.html" },
  "nájdený server": {
    file: "desktop/servers.html",
    messages: { "hx-discovery": { online: true, id: "http://192.168.1.12:3000/", text: "olva-hx@sestra" } },
  },
  otázka: {
    file: "shell/message-box.html",
    globals: {
      box: {
        title: "Olva",
        text: "Súbor sa nepodarilo uložiť. Skontrolujte, či je disk pripojený.",
        buttons: ["Skúsiť znova", "Zrušiť"],
      },
    },
    area: [460, 260],
  },
  "o aplikácii": {
    file: "about/about.html",
    globals: {
      about: {
        version: "1.0.0",
        rows: [
          ["Pribalený server:", "1.0.0 (vypnuté)"],
          ["Pribalené UI:", "áno"],
          ["Posledné pripojenie:", server],
          ["Operačný systém:", "Linux"],
        ],
        versions: "node 20.19.0, chromium 138.0",
        items: [{ label: "Zapni pri štarte", checked: true }, { label: "Ukončiť" }],
      },
    },
    area: [650, 350],
  },
  podnet: {
    file: "support/form.html",
    messages: {
      "form-data": { fromEmail: "lipova@example.sk", fromCustomer: "MUDr. Katarína Lipová", url: server },
    },
    area: [800, 450],
  },
};

export const desktop: Scenes = async function* ({ page }) {
  for (const [name, { file, globals = {}, messages = {}, area }] of Object.entries(windows)) {
    const opened = await page.context().newPage();
    const markup = readOwnPage(join(modules, file)).replace("{address}", server);
    // This function runs in the browser and sees nothing of this module, so markup, globals and
    // messages are handed over as arguments and must be plain data.
    await opened.evaluate(
      ([text, values, said]) => {
        const olvaDesktop = {
          send() {},
          on(channel: string, hear: (payload: unknown) => void) {
            // The timeout delivers the message after `on` has returned, so a listener is never
            // called while the page is still registering it.
            if (channel in said) setTimeout(() => hear(said[channel]));
          },
        };
        Object.assign(window, values, { olvaDesktop });
        document.open();
        document.write(text);
        document.close();
      },
      [markup, globals, messages] as const,
    );
    const scene: Scene = area ? [name, opened, area] : [name, opened];
    yield scene;
    // The generator goes on only when the picture is taken, so closing here can't take the page
    // from the camera.
    await opened.close();
  }
};
