/** The menu of a report window. It stands above the page, and never on the paper. */
// biome-ignore lint/correctness/noUnusedVariables: the call stands behind this text in the page
function installPrintBar({ isPrintable, hasPrinter }) {
  // The browser shows an invoice with a menu of its own.
  if (document.contentType === "application/pdf") return;
  olvaDesktop.printsWithDialog = !hasPrinter;
  const printWithDialog = window.print.bind(window);
  const printAndClose = () => {
    olvaDesktop.send("qzLendKeys", {});
    olvaDesktop.send("ui-print-now");
  };
  const printNow = hasPrinter ? printAndClose : printWithDialog;
  // What the page itself prints needs no question either.
  if (hasPrinter) window.print = printNow;

  let hasDialog = !hasPrinter;
  const withDialog = () => {
    hasDialog = true;
    printWithDialog();
    hasDialog = false;
  };
  // A page may hold back its further parts until the first one is out. Whoever prints without a dialog wants what it
  // shows.
  for (const name of ["beforeprint", "afterprint"]) {
    addEventListener(name, (event) => {
      if (!hasDialog) event.stopImmediatePropagation();
    });
  }

  /** The page's own way comes first: it may print in parts. */
  const press = (key) => {
    const options = { key, ctrlKey: true, bubbles: true, cancelable: true };
    document.body.dispatchEvent(new KeyboardEvent("keydown", options));
  };
  const commands = [
    ...(isPrintable
      ? [
          ["Tlač!", "Ctrl+P", () => press("p")],
          ...(hasPrinter ? [["Tlač s nastaveniami", "", withDialog]] : []),
          ["Uložiť ako PDF", "Ctrl+S", () => press("s")],
        ]
      : []),
    ["Zatvoriť", "Esc", () => window.close()],
  ];

  addEventListener("load", () => {
    // Behind the page's own listeners.
    addEventListener("keydown", (event) => {
      if (event.defaultPrevented) return;
      const key = event.key.toLowerCase();
      if (key === "escape") window.close();
      else if (isPrintable && event.ctrlKey && key === "p") printNow();
      else if (isPrintable && event.ctrlKey && key === "s") olvaDesktop.send("ui-print-save");
      else return;
      event.preventDefault();
    });
  });

  addEventListener("DOMContentLoaded", () => {
    const room = new CSSStyleSheet();
    room.replaceSync("@media screen { html { padding-top: 38px; } }");
    document.adoptedStyleSheets.push(room);
    const bar = document.createElement("olva-bar");
    const inside = bar.attachShadow({ mode: "closed" });
    inside.innerHTML = `<style>
      @media print { :host { display: none; } }
      nav { position: fixed; inset: 0 0 auto; z-index: 2147483647; display: flex; gap: 4px; height: 38px;
        box-sizing: border-box; padding: 4px 8px; border-bottom: 1px solid #c8ced6; background: #f3f5f8; }
      button { padding: 0 10px; border: 1px solid transparent; border-radius: 4px; background: none; color: #1d2733;
        font: 13px system-ui, sans-serif; cursor: pointer; }
      button:hover { border-color: #c8ced6; background: #fff; }
      button:focus-visible { outline: 2px solid #1976d2; }
      small { margin-left: 6px; color: #5c6875; }
      button:last-child { margin-left: auto; }
    </style><nav></nav>`;
    for (const [label, key, run] of commands) {
      const button = document.createElement("button");
      button.textContent = label;
      if (key) button.append(Object.assign(document.createElement("small"), { textContent: key }));
      button.addEventListener("click", run);
      inside.querySelector("nav").append(button);
    }
    // Outside the body, whose children are the parts of the printout.
    document.documentElement.append(bar);
  });
}
