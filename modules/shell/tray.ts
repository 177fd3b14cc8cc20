import { basename, dirname, extname } from "node:path";
import { Message, type MessageBus, interface as service, sessionBus, Variant } from "@particle/dbus-next";

export interface TrayItem {
  label: string;
  /** As in "CmdOrCtrl+F10". */
  accelerator?: string;
  /** An item with a check mark, which its action may change; without it there is none. */
  checked?: boolean;
  action(): void;
}

export interface TrayOptions {
  /** The picture's file. */
  icon: string;
  tooltip: string;
  items: TrayItem[];
}

export interface Tray {
  /** False until a panel shows the icon: at the start of a session that may take a moment. */
  readonly isShown: boolean;
  /** The menu has these items from now on, also while it is open. */
  update(items: TrayItem[]): void;
  remove(): void;
}

/** There is no desktop, or none with which this program can speak. */
export class NoDesktop extends Error {}

const watcher = "org.kde.StatusNotifierWatcher";
const menuPath = "/MenuBar";
const patience = 3000;

/** The icon as a panel asks for it. */
class StatusNotifierItem extends service.Interface {
  readonly Category = "ApplicationStatus";
  readonly Status = "Active";
  readonly ItemIsMenu = true;
  readonly Menu = menuPath;
  readonly Id: string;
  readonly Title: string;
  readonly IconName: string;
  readonly IconThemePath: string;
  readonly ToolTip: unknown[];

  constructor({ icon, tooltip }: TrayOptions) {
    super("org.kde.StatusNotifierItem");
    this.Id = basename(icon, extname(icon));
    this.Title = tooltip;
    this.IconName = this.Id;
    this.IconThemePath = dirname(icon);
    this.ToolTip = ["", [], tooltip, ""];
  }

  // A panel that opens the menu itself never calls these.
  Activate(_x: number, _y: number): void {}
  ContextMenu(_x: number, _y: number): void {}
}

const text = { signature: "s", access: "read" } as const;
StatusNotifierItem.configureMembers({
  properties: {
    Category: { ...text },
    Status: { ...text },
    Id: { ...text },
    Title: { ...text },
    IconName: { ...text },
    IconThemePath: { ...text },
    ItemIsMenu: { signature: "b", access: "read" },
    Menu: { signature: "o", access: "read" },
    ToolTip: { signature: "(sa(iiay)ss)", access: "read" },
  },
  methods: { Activate: { inSignature: "ii" }, ContextMenu: { inSignature: "ii" } },
});

type Properties = { [name: string]: Variant };
type Layout = [id: number, properties: Properties, children: Variant[]];

function propertiesOf({ label, accelerator, checked }: TrayItem): Properties {
  const keys = accelerator?.split("+").map((key) => (key === "CmdOrCtrl" ? "Control" : key));
  return {
    // An underscore would mark the next letter.
    label: new Variant("s", label.replaceAll("_", "__")),
    ...(keys && { shortcut: new Variant("aas", [keys]) }),
    ...(checked !== undefined && {
      "toggle-type": new Variant("s", "checkmark"),
      "toggle-state": new Variant("i", Number(checked)),
    }),
  };
}

/** The menu, whose items have the ids 1, 2, 3 ... */
class DbusMenu extends service.Interface {
  readonly Version = 3;
  readonly Status = "normal";
  #items: TrayItem[];
  #revision = 1;

  constructor(items: TrayItem[]) {
    super("com.canonical.dbusmenu");
    this.#items = items;
  }

  change(items: TrayItem[]): void {
    this.#items = items;
    this.#revision++;
    this.LayoutUpdated();
  }

  /** Tells panels to read the menu anew. */
  LayoutUpdated(): [revision: number, parent: number] {
    return [this.#revision, 0];
  }

  #properties(id: number): Properties {
    const item = this.#items[id - 1];
    return item ? propertiesOf(item) : { "children-display": new Variant("s", "submenu") };
  }

  GetLayout(parent: number, depth: number): [revision: number, layout: Layout] {
    const children =
      parent === 0 && depth !== 0
        ? this.#items.map(
            (_item, index) => new Variant("(ia{sv}av)", [index + 1, this.#properties(index + 1), []]),
          )
        : [];
    return [this.#revision, [parent, this.#properties(parent), children]];
  }

  GetGroupProperties(ids: number[]): [id: number, properties: Properties][] {
    const wanted = ids.length ? ids : [0, ...this.#items.map((_item, index) => index + 1)];
    return wanted.map((id) => [id, this.#properties(id)]);
  }

  GetProperty(id: number, name: string): Variant {
    return this.#properties(id)[name] ?? new Variant("s", "");
  }

  Event(id: number, event: string): void {
    const item = this.#items[id - 1];
    if (event !== "clicked" || !item) return;
    const { checked } = item;
    item.action();
    if (item.checked !== checked) this.change(this.#items);
  }

  EventGroup(events: [id: number, event: string][]): number[] {
    for (const [id, event] of events) this.Event(id, event);
    return [];
  }

  AboutToShow(_id: number): boolean {
    return false;
  }

  AboutToShowGroup(_ids: number[]): [number[], number[]] {
    return [[], []];
  }
}

DbusMenu.configureMembers({
  properties: { Version: { signature: "u", access: "read" }, Status: { ...text } },
  methods: {
    GetLayout: { inSignature: "iias", outSignature: "u(ia{sv}av)" },
    GetGroupProperties: { inSignature: "aias", outSignature: "a(ia{sv})" },
    GetProperty: { inSignature: "is", outSignature: "v" },
    Event: { inSignature: "isvu" },
    EventGroup: { inSignature: "a(isvu)", outSignature: "ai" },
    AboutToShow: { inSignature: "i", outSignature: "b" },
    AboutToShowGroup: { inSignature: "ai", outSignature: "aiai" },
  },
  signals: { LayoutUpdated: { signature: "ui" } },
});

/** The session's bus, on which panel and programs speak with one another. */
async function connectBus(): Promise<MessageBus> {
  let bus: MessageBus;
  try {
    bus = sessionBus();
  } catch (error) {
    throw new NoDesktop("there is no desktop session", { cause: error });
  }
  await new Promise<void>((resolve, reject) => {
    const refuse = (cause?: unknown) =>
      reject(new NoDesktop("the desktop session does not answer", { cause }));
    const timer = setTimeout(refuse, patience);
    // Stays: when the session ends, the server goes on.
    bus.on("error", refuse);
    bus.on("connect", () => {
      clearTimeout(timer);
      resolve();
    });
  });
  return bus;
}

/**
 * Shows an icon with a menu in the system tray, also after the panel was restarted. Fails with `NoDesktop` where
 * there is no such thing.
 */
export async function showTray(options: TrayOptions): Promise<Tray> {
  if (process.platform !== "linux") throw new NoDesktop("the tray is not supported on this system yet");
  const bus = await connectBus();
  const name = `org.kde.StatusNotifierItem-${process.pid}-1`;
  bus.export("/StatusNotifierItem", new StatusNotifierItem(options));
  const menu = new DbusMenu(options.items);
  bus.export(menuPath, menu);
  await bus.requestName(name);

  let isShown = false;
  const register = async () => {
    const call = { path: "/StatusNotifierWatcher", interface: watcher, destination: watcher };
    try {
      await bus.call(
        new Message({ ...call, member: "RegisterStatusNotifierItem", signature: "s", body: [name] }),
      );
      isShown = true;
    } catch {
      isShown = false;
    }
  };
  const daemon = await bus.getProxyObject("org.freedesktop.DBus", "/org/freedesktop/DBus");
  daemon.getInterface("org.freedesktop.DBus").on("NameOwnerChanged", (changed, _old, owner) => {
    if (changed !== watcher) return;
    if (owner) void register();
    else isShown = false;
  });
  await register();
  return {
    get isShown() {
      return isShown;
    },
    update: (items) => menu.change(items),
    remove: () => bus.disconnect(),
  };
}
