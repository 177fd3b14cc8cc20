/**
 * What a page finds as `olvaDesktop`. Runs in each document of a window before the page's own scripts, as it stands
 * here: in a portal's pages in a world of its own, with our script for that portal.
 */
// biome-ignore lint/correctness/noUnusedVariables: the call stands behind this text in the page
function installBridge({ origin, binding, keys, isPortal, globals }) {
  const tell = globalThis[binding];
  delete globalThis[binding];
  // Frames run it as well, and a link may have led the window elsewhere.
  if (window !== top || (origin && location.origin !== origin) || !tell) return false;

  const base64 = (bytes) => {
    let text = "";
    for (let start = 0; start < bytes.length; start += 0x8000)
      text += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
    return btoa(text);
  };
  /** Read while the caller waits: messages keep their order. */
  const bytesOf = (blob) => {
    const address = URL.createObjectURL(blob);
    const request = new XMLHttpRequest();
    request.open("GET", address, false);
    request.overrideMimeType("text/plain; charset=x-user-defined");
    request.send();
    URL.revokeObjectURL(address);
    return Uint8Array.from(request.responseText, (sign) => sign.charCodeAt(0));
  };
  /** As plain JSON, bytes would arrive as "{}". */
  const encode = (_key, value) => {
    if (value instanceof Blob) return { $bytes: base64(bytesOf(value)) };
    if (value instanceof ArrayBuffer) return { $bytes: base64(new Uint8Array(value)) };
    if (ArrayBuffer.isView(value))
      return { $bytes: base64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) };
    return value;
  };
  const decode = (_key, value) =>
    typeof value?.$bytes === "string"
      ? Uint8Array.from(atob(value.$bytes), (sign) => sign.charCodeAt(0))
      : value;
  const say = (message) => tell(JSON.stringify(message, encode));

  const listeners = new Map();
  const files = new Map();
  const answers = new Map();
  let last = 0;
  // Unlike a mere number it never comes again, however often the page is loaded.
  const nextId = () => `${performance.timeOrigin}-${++last}`;
  const wait = (id) => new Promise((resolve) => answers.set(id, resolve));

  const olvaDesktop = {
    send: (channel, payload) => say({ channel, payload }),
    sendSync(channel, payload) {
      const id = nextId();
      say({ channel, payload, id });
      // The host catches it on its way to the server.
      const request = new XMLHttpRequest();
      request.open("GET", `/.olva-desktop/${id}`, false);
      request.send();
      return JSON.parse(request.responseText, decode);
    },
    /** For portals, whose own rules may forbid such requests. */
    ask(channel, payload) {
      const id = nextId();
      say({ channel, payload, id, mayTake: true });
      return wait(id);
    },
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
    filePath(file) {
      const id = nextId();
      files.set(id, file);
      say({ file: id });
      return wait(id);
    },

    // For the host alone.
    receive(channel, text) {
      const payload = JSON.parse(text, decode);
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
    },
    take(id) {
      const file = files.get(id);
      files.delete(id);
      return file;
    },
    answer(id, text) {
      answers.get(id)?.(JSON.parse(text, decode));
      answers.delete(id);
    },
  };
  Object.assign(globalThis, globals, { olvaDesktop });
  if (isPortal) return true;

  // A page that has moved on may not close its window itself.
  window.close = () => say({ wish: "close" });
  // The browser would open a window with tabs, and some seconds after the last key none at all.
  const openAddress = (address) => say({ wish: "open", address: new URL(address, document.baseURI).href });
  window.open = (address) => {
    if (address) openAddress(address);
    return null;
  };
  const followLink = (event) => {
    const link = event.target instanceof Element && event.target.closest("a[href]");
    if (!link || event.defaultPrevented || event.button === 2 || link.hasAttribute("download")) return;
    const isElsewhere = link.target && link.target !== "_self";
    if (!isElsewhere && event.button !== 1 && !event.ctrlKey && !event.shiftKey && !event.metaKey) return;
    event.preventDefault();
    openAddress(link.href);
  };
  addEventListener("click", followLink);
  addEventListener("auxclick", followLink);
  // A dropped file that nobody takes would open in the page's place.
  for (const name of ["dragover", "drop"]) {
    addEventListener(name, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes("Files")) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = "none";
    });
  }
  addEventListener("focus", () => say({ wish: "front" }));
  addEventListener(
    "keydown",
    (event) => {
      // On many keyboards a sign of its own hides behind AltGr, which some systems report as Ctrl and Alt.
      if (event.getModifierState("AltGraph")) return;
      const { ctrlKey, altKey, shiftKey, code } = event;
      const pressed = `${ctrlKey ? "ctrl+" : ""}${altKey ? "alt+" : ""}${shiftKey ? "shift+" : ""}${code}`;
      if (!keys.includes(pressed)) return;
      // What the page itself does with a key comes first.
      setTimeout(() => {
        if (!event.defaultPrevented) say({ wish: "key", key: pressed });
      });
    },
    true,
  );
  return true;
}
