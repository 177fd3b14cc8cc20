/** Beside the pages of the portal of drugs: a panel with which the user sends a product back. */
(() => {
  const selectorOf = (name) => `#${name}, .${name}, [name="${name}"]`;
  const named = (name) => document.querySelector(selectorOf(name));
  const listPaths = [
    "/databazy/produkty",
    "/databazy/potravinove-doplnky",
    "/databazy/humanne-lieky",
    "/databazy/zdravotnicke-pomocky",
  ];

  function kindOf({ pathname, search }) {
    if (pathname.startsWith("/databazy/produkty/detail/")) return "detail";
    if (pathname === "/hladaj" && new URLSearchParams(search).get("w") === "1") return "found";
    return listPaths.includes(pathname) ? "list" : undefined;
  }

  /** The code of a drug begins with a digit. */
  function productOf(code, href) {
    const id = code?.trim() ?? "";
    const [first] = /\w/.exec(id) ?? [];
    return first && { id, type: /[a-z]/i.test(first) ? "pom_pot" : "liek", href };
  }

  function send(code, href) {
    const product = productOf(code, href);
    if (product) olvaDesktop.send("adc-product", product);
    else alert("Nerozpoznaný produkt.");
  }

  const bold = (content) => {
    const element = document.createElement("b");
    element.append(content);
    return element;
  };

  function listText() {
    // The page may draw its table anew.
    addEventListener("dblclick", ({ target }) => {
      const cell = target.closest(selectorOf("ftbl")) && target.closest("td");
      if (cell?.cellIndex !== 0) return;
      const code = cell.parentElement.cells[6]?.textContent;
      send(code, cell.querySelector("a")?.href ?? location.href);
    });
    return [bold("Dvoj-klikom"), " na 1. stĺpci odošlete produkt do Olva."];
  }

  function detailText() {
    const rows = [...document.querySelectorAll(".pmi-info-row")];
    const row = rows.find(({ textContent }) => textContent.includes("Kód štátnej autority"));
    const code = row?.children[1]?.textContent.trim();
    if (!code) return ["Nezistený kód produktu."];
    const link = document.createElement("a");
    Object.assign(link, { id: "olvaSend", href: "#", textContent: "odoslať" });
    link.dataset.olvaId = code;
    link.addEventListener("click", (event) => {
      event.preventDefault();
      send(code, location.href);
    });
    return ["kliknutím ", bold(link), " produkt do Olva"];
  }

  function showPanel(text) {
    const back = document.createElement("button");
    Object.assign(back, { type: "button", textContent: "<-", title: "Späť" });
    back.addEventListener("click", () => history.back());
    back.style.marginRight = "8px";
    const panel = document.createElement("div");
    panel.id = "olvaHelpDlg";
    Object.assign(panel.style, { padding: "6px 10px", background: "#fff3c4", color: "#1d2733" });
    panel.append(back, ...text);
    const form = named("f1");
    (form?.querySelector(".input-group") ?? form ?? document.body).append(panel);
  }

  addEventListener("DOMContentLoaded", async () => {
    // Frames have no way to the host.
    if (!globalThis.olvaDesktop) return;
    const kind = kindOf(location);
    if (kind === "detail") showPanel(detailText());
    else if (kind) showPanel(listText());
    else showPanel(["Táto stránka ", bold("nie je prepojená"), " s Olva."]);

    if (!(await olvaDesktop.ask("adc-ready")) || kind !== "found") return;
    const rows = named("search-grid")?.querySelectorAll("tbody tr:has(td)") ?? [];
    const link = rows.length === 1 && rows[0].querySelector("a[href]");
    if (!link) return;
    // Before the page is whole, the next one would take its place, and the way back would lead past it.
    if (document.readyState !== "complete") await new Promise((resolve) => addEventListener("load", resolve));
    setTimeout(() => location.assign(link.href));
  });
})();
