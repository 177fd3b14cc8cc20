import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { Message, type MessageBus, interface as service, sessionBus, Variant } from "@particle/dbus-next";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { NoDesktop, showTray } from "./tray.ts";

const watcher = "org.kde.StatusNotifierWatcher";
/**
 * Without the program the status is null, so the tests are skipped rather than failed.
 */
const hasBus = spawnSync("dbus-daemon", ["--version"]).status === 0;

/** What a panel offers to programs with an icon. */
class Watcher extends service.Interface {
  readonly registered: string[] = [];
  RegisterStatusNotifierItem(name: string): void {
    this.registered.push(name);
  }
}
Watcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: "s" } } });

describe.skipIf(!hasBus)("the tray icon", () => {
  let daemon: ChildProcess;
  const before = process.env["DBUS_SESSION_BUS_ADDRESS"];
  beforeAll(async () => {
    // `--nofork` keeps the daemon this very child, so that `kill` ends it; its address comes on
    // the standard output.
    daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"], {
      stdio: ["ignore", "pipe", "ignore"],
    });
    const [address] = await once(daemon.stdout!, "data");
    process.env["DBUS_SESSION_BUS_ADDRESS"] = String(address).trim();
  });
  afterAll(() => {
    daemon.kill();
    process.env["DBUS_SESSION_BUS_ADDRESS"] = before;
  });

  const startPanel = async () => {
    const bus = sessionBus();
    const panel = new Watcher(watcher);
    bus.export("/StatusNotifierWatcher", panel);
    // The name comes last: its new owner is the tray's signal to register, and the object must be
    // able to answer by then.
    await bus.requestName(watcher);
    return { bus, panel };
  };
  const ask = async (
    bus: MessageBus,
    destination: string,
    path: string,
    call: string,
    signature: string,
    body: unknown[],
  ) => {
    // Splits at the last dot: "com.canonical.dbusmenu.Event" gives the interface
    // "com.canonical.dbusmenu" and the member "Event".
    const [, on, member] = /^(.*)\.(\w+)$/.exec(call) ?? [];
    const answer = await bus.call(
      new Message({ destination, path, interface: on!, member: member!, signature, body }),
    );
    return answer?.body;
  };

  it("appears with its menu, whose items act, and again in a restarted panel", async () => {
    const clicked: string[] = [];
    const item = (label: string) => ({ label, action: () => clicked.push(label) });
    const tray = await showTray({
      icon: "/opt/olva/res/server-32.png",
      tooltip: "OLVA Server",
      items: [{ ...item("O aplikácii"), accelerator: "CmdOrCtrl+F10" }, item("Ukončiť_server")],
    });
    // No panel owns the watcher's name yet, so the first registration was refused, which
    // `showTray` survives.
    expect(tray.isShown).toBe(false);

    // The second round is the restarted panel: the tray stays the same and has to register again
    // by itself.
    for (const _start of [1, 2]) {
      const { bus, panel } = await startPanel();
      await expect.poll(() => panel.registered).toHaveLength(1);
      await expect.poll(() => tray.isShown).toBe(true);
      const [name = ""] = panel.registered;
      const properties = await ask(
        bus,
        name,
        "/StatusNotifierItem",
        "org.freedesktop.DBus.Properties.GetAll",
        "s",
        ["org.kde.StatusNotifierItem"],
      );
      expect(properties?.[0]).toMatchObject({
        IconName: { value: "server-32" },
        IconThemePath: { value: "/opt/olva/res" },
        Menu: { value: "/MenuBar" },
        ToolTip: { value: ["", [], "OLVA Server", ""] },
      });
      // Parent 0 is the root, and depth -1 sets no limit.
      const layout = await ask(bus, name, "/MenuBar", "com.canonical.dbusmenu.GetLayout", "iias", [
        0,
        -1,
        [],
      ]);
      expect(layout?.[1][2]).toMatchObject([
        { value: [1, { label: { value: "O aplikácii" }, shortcut: { value: [["Control", "F10"]] } }, []] },
        { value: [2, { label: { value: "Ukončiť__server" } }, []] },
      ]);
      bus.disconnect();
      // Without this wait the next round could take the old true for its own registration.
      await expect.poll(() => tray.isShown).toBe(false);
    }

    const { bus, panel } = await startPanel();
    await expect.poll(() => panel.registered).toHaveLength(1);
    const click = [2, "clicked", new Variant("i", 0), 0];
    await ask(bus, panel.registered[0]!, "/MenuBar", "com.canonical.dbusmenu.Event", "isvu", click);
    // The action sees the label as given; the underscore is doubled only for the panel.
    expect(clicked).toEqual(["Ukončiť_server"]);
    bus.disconnect();
    tray.remove();
  });

  it("shows check marks, and tells an open panel of changed items", async () => {
    const { bus, panel } = await startPanel();
    const item = {
      label: "Zapni pri štarte",
      checked: false,
      // Needs to be called on the item itself, since the menu compares `checked` before and after
      // to notice a change.
      action() {
        this.checked = !this.checked;
      },
    };
    const tray = await showTray({ icon: "a.png", tooltip: "", items: [item] });
    // No polling here: the panel was there first, and `showTray` waits for its answer to the
    // registration.
    const [name = ""] = panel.registered;
    const menu = (await bus.getProxyObject(name, "/MenuBar")).getInterface("com.canonical.dbusmenu");
    const told: unknown[] = [];
    menu.on("LayoutUpdated", (revision) => told.push(revision));
    const state = async () => {
      const answer = await ask(bus, name, "/MenuBar", "com.canonical.dbusmenu.GetLayout", "iias", [
        0,
        -1,
        [],
      ]);
      const [revision, [, , children]] = answer as [number, [number, object, { value: unknown[] }[]]];
      return [revision, children.map(({ value }) => value[1])];
    };
    const shown = (checked: number) => ({
      "toggle-type": { value: "checkmark" },
      "toggle-state": { value: checked },
    });
    expect(await state()).toMatchObject([1, [shown(0)]]);
    // The click flips the mark and makes revision 2; the update puts another item in front and
    // makes revision 3, with the mark kept.
    for (const [change, expected] of [
      [() => menu["Event"]?.(1, "clicked", new Variant("i", 0), 0), [shown(1)]],
      [
        () => tray.update([{ label: "Ukončiť", action() {} }, item]),
        [{ label: { value: "Ukončiť" } }, shown(1)],
      ],
    ] as const) {
      change();
      await expect.poll(() => told.length).toBe(1);
      // `pop` empties the list for the next round, and the announced revision must equal the one
      // that the layout reports.
      expect(await state()).toMatchObject([told.pop(), expected]);
    }
    bus.disconnect();
    tray.remove();
  });

  it("needs a desktop session", async () => {
    const address = process.env["DBUS_SESSION_BUS_ADDRESS"];
    // Nothing listens at this path, so the connection fails; `finally` puts the daemon's address
    // back even when the expectation fails.
    process.env["DBUS_SESSION_BUS_ADDRESS"] = "unix:path=/nowhere/bus";
    try {
      await expect(showTray({ icon: "a.png", tooltip: "", items: [] })).rejects.toThrow(NoDesktop);
    } finally {
      process.env["DBUS_SESSION_BUS_ADDRESS"] = address;
    }
  });
});
