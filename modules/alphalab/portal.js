/** Beside the pages of AlphaLAB. The host calls these functions after each page has loaded. */
(() => {
  const { containing, waitFor, address, diagnoses, countryOf, logIn } = olvaPortal;
  const done = (a, d) => olvaDesktop.send("alphalab-done", { a, d });
  const go = (path) => location.assign(path);

  function inputVal(field, value) {
    field.value = value ?? "";
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }

  const refusal = "AlphaLab: Užívateľské meno, alebo heslo je neplatné. Opravte ho v nastaveniach.";
  const afterLogin = (work) => async (task) => {
    if (containing("h1, h2, h3, h4, h5, h6", "Prihlásiť sa").length === 0) return work(task);
    const fill = () => {
      inputVal(document.querySelector('[name="username"]'), task.username);
      inputVal(document.querySelector('[name="password"]'), task.password);
      document.querySelector('button[type="submit"], input[type="submit"]').click();
    };
    return logIn("alphalab", fill, refusal);
  };

  function press(element) {
    for (const type of ["mousedown", "mouseup"])
      element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
    element.click();
  }

  /** One inside of another belongs to it. */
  const lists = 'select, [role="combobox"], [aria-haspopup="listbox"], .dropdown';
  const dropDowns = () =>
    [...document.querySelectorAll(lists)].filter((element) => !element.parentElement.closest(lists));

  async function pick(place, text) {
    const list = await waitFor(() => dropDowns()[place]);
    if (list.matches("select")) {
      const option = await waitFor(() => [...list.options].findLast((option) => option.text.includes(text)));
      option.selected = true;
      for (const type of ["input", "change"]) list.dispatchEvent(new Event(type, { bubbles: true }));
      return;
    }
    press(list);
    press(await waitFor(() => containing("body *:not(script, :has(script))", text).at(-1)));
  }

  const choose = async (option) =>
    press(await waitFor(() => document.querySelector(`label[for="${option}"]`)));

  /** Into the first field behind the label. */
  async function write(label, value) {
    const field = await waitFor(() => {
      const [found] = containing("label", label);
      const isBehind = (one) => found?.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING;
      return [...document.querySelectorAll("input, textarea")].find(isBehind);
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
      const path = `/ziadanky/nova?templateId=${encodeURIComponent(templateId)}`;
      if (address() !== path) return go(path);
      await waitFor(() => containing("button", "Uložiť")[0]);
      olvaDesktop.send("portal-fills");
      await fill(data);
      done(1, true);
    }),

    olvaList: afterLogin(async ({ data: { rc, code } }) => {
      const path = "/ziadanky/vysledky";
      if (!address().startsWith(path)) return go(path);
      const field = await waitFor(() => document.querySelector('input[formcontrolname="patientId"]'));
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
