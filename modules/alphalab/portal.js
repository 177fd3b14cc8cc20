/** Beside the pages of AlphaLAB. The host calls these functions after each page has loaded. */
(() => {
  const { containing, waitFor, whenReady, address, diagnoses, countryOf, logIn } = olvaPortal;
  const done = (a, d) => olvaDesktop.send("alphalab-done", { a, d });
  const go = (path) => location.assign(path);

  function inputVal(field, value) {
    field.value = value ?? "";
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }

  const refusal = "AlphaLab: Užívateľské meno, alebo heslo je neplatné. Opravte ho v nastaveniach.";
  const afterLogin = (work) => async (task) => {
    if (containing("h1, h2, h3, h4, h5, h6", "Prihlásiť sa").length === 0) return work(task);
    const password = await waitFor(() => document.querySelector('input[name="password"]'));
    const form = password.form ?? document;
    const fill = () => {
      inputVal(form.querySelector('[name="username"]'), task.username);
      inputVal(password, task.password);
      [...form.querySelectorAll("button, input")].find(({ type }) => type === "submit").click();
    };
    return logIn("alphalab", fill, refusal);
  };

  function press(element) {
    for (const type of ["pointerdown", "mousedown", "pointerup", "mouseup"])
      element.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true }));
    element.click();
  }

  /** What drop-downs may be made of, the surest first. One inside of another belongs to it. */
  const kinds = [
    "select",
    '[role="combobox"], [aria-haspopup="listbox"]',
    '[role="listbox"]',
    ".dropdown, .dropdown-toggle",
    '[class*="dropdown"], [class*="select"]',
  ];
  /** The page's menus open in the same way, and so may the search for diagnoses. */
  const others = 'header, nav, footer, [role="navigation"], [placeholder^="Vyhľadat"]';
  function dropDowns() {
    for (const kind of [...kinds, kinds.join()]) {
      const found = [...document.querySelectorAll(kind)].filter(
        (element) => !element.parentElement.closest(kind) && !element.closest(others),
      );
      // The provider, the doctor and the insurer.
      if (found.length >= 3) return found;
    }
    return [];
  }

  /** The innermost elements in which this text is to be seen. */
  const showing = (text) =>
    containing("body *:not(script)", text).filter(
      (element) =>
        element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
        containing(":scope > *", text, element).length === 0,
    );

  /** A click reaches what stands around it, and nothing within. */
  const leafOf = (element) => (element.firstElementChild ? leafOf(element.firstElementChild) : element);

  async function pick(place, text) {
    const list = await waitFor(() => dropDowns()[place]);
    if (list.matches("select")) {
      const option = await waitFor(() => [...list.options].findLast((option) => option.text.includes(text)));
      option.selected = true;
      for (const type of ["input", "change"]) list.dispatchEvent(new Event(type, { bubbles: true }));
      return;
    }
    // Who has logged in may be named elsewhere, too: the item is what comes to be seen.
    const before = showing(text);
    press(list.querySelector("button") ?? leafOf(list));
    const end = Date.now() + 1000;
    const item = await waitFor(() => {
      const all = showing(text);
      const shown = all.findLast((element) => !before.includes(element));
      return shown ?? (Date.now() > end && (all.findLast((element) => list.contains(element)) ?? all.at(-1)));
    });
    press(item);
  }

  const choose = async (option) =>
    press(
      await waitFor(() => document.querySelector(`label[for="${option}"], #${option}, [value="${option}"]`)),
    );

  /** Into the first field behind the label. */
  async function write(label, value) {
    const field = await waitFor(() => {
      const [found] = containing("label", label);
      const isBehind = (one) => found?.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING;
      return [...document.querySelectorAll('input:not([type="hidden"]), textarea')].find(isBehind);
    });
    inputVal(field, value);
  }

  async function fill(data) {
    // The page adjusts itself to the birth number: the insurer has to be there by then.
    if (data.zp) await pick(2, `${data.zp} - `);
    if (data.pzs) await pick(0, data.pzs);
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (data.lekar) await pick(1, data.lekar);
    for (const option of [data.typPacienta, data.pohlavie]) if (option) await choose(option);

    const country = countryOf(data.code);
    if (country) {
      await choose("PATIENT_EU");
      await write("IČP poistenca", data.code);
      await write("Štát poistenca", country);
    } else await write("Rodné č", data.code);
    await write("Priezvisko", data.priezvisko);
    await write("Meno", data.meno);
    await write("Adresa (ulica", data.ulica);
    await write("PSČ", data.psc);
    await write("Mesto", data.mesto);

    for (const code of diagnoses(data)) {
      // It is empty again when the page has taken the one before.
      const field = await waitFor(() => {
        const found = document.querySelector('input[placeholder^="Vyhľadat diagnózu"]');
        return found?.value === "" && found;
      }, 10);
      inputVal(field, code);
    }
  }

  Object.assign(globalThis, {
    inputVal,

    olvaFill: afterLogin(async ({ templateId, data }) => {
      const { pathname, searchParams } = new URL(location.href);
      if (pathname !== "/ziadanky/nova" || searchParams.get("templateId") !== String(templateId))
        return go(`/ziadanky/nova?templateId=${encodeURIComponent(templateId)}`);
      await whenReady(() => containing("button", "Uložiť")[0]);
      await fill(data);
      done(1, true);
    }),

    olvaList: afterLogin(async ({ data: { rc, code } }) => {
      const path = "/ziadanky/vysledky";
      if (!address().startsWith(path)) return go(path);
      const field = await whenReady(() => document.querySelector('input[formcontrolname="patientId"]'));
      inputVal(field, code === rc ? code?.replace("/", "") : code);
      done(3);
    }),

    olvaZoznamSablon: afterLogin(async () => {
      const answer = await fetch("/service/requisitions/templates");
      const { templates = [], userTemplates = [] } = await answer.json();
      done(2, Object.fromEntries([...templates, ...userTemplates].map((one) => [one.templateId, one.title])));
    }),
  });
})();
