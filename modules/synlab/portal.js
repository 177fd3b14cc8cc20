/** Beside the pages of synlab. The host calls these functions after each page has loaded. */
(() => {
  const { waitFor, address, diagnoses, countryOf, logIn } = olvaPortal;
  const done = (a) => olvaDesktop.send("synlab-done", { a });
  const go = (path) => location.assign(path);
  const named = (name) => document.getElementById(name) ?? document.getElementsByName(name)[0];

  function inputVal(field, value) {
    if (field) field.value = value ?? "";
  }
  const write = (name, value) => inputVal(named(name), value);

  const refusal =
    "Synlab: Užívateľské meno, alebo heslo je neplatné. Opravte ho v nastaveniach. Po 3 chybných volaniach sa konto zablokuje !";
  const afterLogin = (work) => async (task) => {
    if (!address().startsWith("/Account/LogOn")) return work(task);
    const fill = () => {
      write("UserName", task.username);
      write("Password", task.password);
      named("logon_button").click();
    };
    return logIn("synlab", fill, refusal);
  };

  const list = (path, field) =>
    afterLogin(({ data: { rc, code } }) => {
      if (!address().startsWith(path)) return go(path);
      write(field, rc ? rc.replace("/", "") : code);
      // The button loads the page again.
      done(3);
      named("filtruj").click();
    });

  /** The innermost elements with exactly this text: a click reaches those around them, too. */
  const titled = (text) =>
    [...document.querySelectorAll("body *:not(script, style)")].filter(
      (element) =>
        element.textContent.trim() === text &&
        ![...element.children].some((child) => child.textContent.trim() === text),
    );

  async function chooseProfiles(names) {
    for (const link of titled("Moje profily")) link.click();
    // The page may fetch them first.
    const end = Date.now() + 3000;
    for (const name of names.split(";").map((one) => one.trim())) {
      if (!name) continue;
      const found = await waitFor(() => {
        const all = titled(name);
        return (all.length > 0 || Date.now() > end) && all;
      });
      for (const element of found) element.click();
      if (found.length > 0) continue;
      const notice = document.createElement("div");
      const bold = document.createElement("b");
      bold.textContent = name;
      notice.append(bold, " - šablóna nebola nájdená");
      Object.assign(notice.style, { padding: "6px 10px", background: "#ffe08a", color: "#000" });
      named("zadanka_telo")?.prepend(notice);
    }
  }

  async function fill({ templateId, data }) {
    write("pojistovna", data.zp);
    const doctors = named("kodlekar");
    const doctor = [...(doctors?.options ?? [])].find(({ text }) => data.lekar && text.includes(data.lekar));
    if (!doctor) throw new Error(`neznámy lekár ${data.lekar}`);
    doctors.value = doctor.value;
    if (!countryOf(data.code)) write("rodne_cislo_pacienta", data.code);
    write("datum_narozeni_pacienta", data.dob);
    write("prijmeni_pacienta", data.priezvisko);
    write("jmeno_pacienta", data.meno);
    write("adresa_pacienta", `${data.ulica ?? ""}\n${data.psc ?? ""} ${data.mesto ?? ""}`.trim());
    for (const [place, code] of diagnoses(data).slice(0, 4).entries())
      write(`zaklDiag${place ? place + 1 : ""}`, code);
    if (typeof templateId === "string") await chooseProfiles(templateId);
  }

  Object.assign(globalThis, {
    inputVal,
    olvaOnlyOpen: afterLogin(() => done(2)),
    olvaList: list("/Vysledek", "rc"),
    olvaListZiadanky: list("/Zadanka?stav=2", "searchRC"),

    olvaFill: afterLogin((task) => {
      // The user sends the request himself, and answers what the portal may ask before there is one.
      if (/^\/Zadanka\/(Details|Create)/.test(address())) return;
      if (!address().startsWith("/Zadanka/Edit/")) return go("/Zadanka/Create");
      olvaDesktop.send("portal-fills");
      // What goes wrong is written down by the host, and the user sees how far it came.
      return fill(task).finally(() => done(1));
    }),
  });
})();
