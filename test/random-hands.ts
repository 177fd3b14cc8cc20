/**
 * Hands that work faster than the program: patients are called, written about, printed and closed by the clock, while
 * the server answers when it likes. Each written text is a mark that names the patient for whom it is meant.
 */
import type { Page } from "playwright-core";
import type { PrintWindow } from "../shared/types/desktop.ts";
import type { PrintJob } from "../shared/types/print.ts";
import { type Desktop, installDesktop } from "./desktop.ts";
import { strike } from "./keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "./practice.ts";

/** Numbers that are the same for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

type Patient = Practice["patients"][number];

/** Letters that Slovak texts don't have, so that a torn mark shows: the patient's place and its own number. */
const markOf = (patient: number, number: number): string => {
  const bits = (value: number, length: number) =>
    value.toString(2).padStart(length, "0").replaceAll("0", "w");
  return `q${bits(patient, 4)}${bits(number, 6)}q`.replaceAll("1", "x");
};

interface Plan {
  /** One list for each step. */
  steps: { name: string; keys: string[] }[];
  marks: { text: string; patient: number }[];
  /** For whom each print is meant. */
  prints: number[];
}

const names = ["Breza", "Orech", "Agat", "Malinova", "Jedla", "Topol", "Gastan", "Lipnicka", "Javorina"];
/** He waits for the doctor all the time. */
const waiting = 0;
const plainName = ({ lastName = "" }: Patient) => lastName.normalize("NFD").replace(/\p{M}/gu, "");

function plan(random: () => number, patients: readonly Patient[], length: number): Plan {
  const upTo = (end: number) => Math.floor(random() * end);
  const steps: Plan["steps"] = [];
  const marks: Plan["marks"] = [];
  const prints: number[] = [];
  let open = -1;
  let isClosed = false;
  const add = (name: string, ...keys: string[]) => steps.push({ name, keys });
  const mark = (): string[] => {
    const text = markOf(open, marks.length);
    marks.push({ text, patient: open });
    return [...text];
  };
  const call = () => {
    const way = upTo(3);
    isClosed = false;
    // Whoever waits stays first in the list, as he is never closed.
    const others = patients.map((_, at) => at).filter((at) => at !== open && at !== waiting);
    open = way === 2 && open !== waiting ? waiting : others[upTo(others.length)]!;
    const { code = "" } = patients[open]!;
    if (open === waiting) add("z čakárne", "F7", "Enter");
    else if (way === 0) add("kódom", "Alt+h", ...code, "Enter");
    else add("menom", "Alt+h", ...plainName(patients[open]!).toLowerCase(), "Enter");
  };
  const write = () => {
    const way = upTo(4);
    if (way === 0) add("text", "F1", ...mark());
    else if (way === 1) add("sekcia", "F1", ..."z.", ...mark());
    else if (way === 2) add("dávkovanie", "F1", ..."r.65545", "Enter", ..."1-0-1", "F1", ...mark());
    else add("dva texty", "F1", ...mark(), "F1", ...mark());
  };
  const others: (() => void)[] = [
    () => {
      prints.push(open);
      // While the sources are served, F5 is not always the program's own.
      add("tlač", "Control+p", ..."lekarska", "Enter");
    },
    () => {
      prints.push(open);
      add("tlač s voľbami", "Control+p", ..."lekarska", "Control+Shift+p", "Control+p");
    },
    () => {
      prints.push(open);
      add("export", "Control+p", ..."ambulantna", "Control+e");
    },
    () => {
      if (open === waiting) return;
      isClosed = true;
      add("uzavretie", "F6");
    },
    () => {
      if (open === waiting) return;
      isClosed = true;
      add("úplné uzavretie", "F1", ..."vd.i10", "Enter", "F1", ..."vv.60", "Enter", "F1", "F6");
    },
    () => {
      isClosed = true;
      // There, a patient's name only says whose appointment is planned.
      add("kalendár", "F8", "F7");
    },
    () => add("Alt+K", "Alt+k", ["Alt+v", "Alt+r"][upTo(2)]!),
    () => add("Alt+K tam a späť", "Alt+k", ["Alt+u", "Alt+h"][upTo(2)]!, "Alt+k", "Alt+v"),
  ];
  call();
  write();
  while (steps.length < length) {
    const chance = random();
    if (isClosed || chance < 0.3) {
      call();
      write();
    } else if (chance < 0.5) write();
    else others[upTo(others.length)]!();
  }
  return { steps, marks, prints };
}

/**
 * A report that prints by itself has the keys for a moment, and gives them back when it closes: what was typed meanwhile
 * is lost. A real one needs a screen, and real keys (`workstation.ts`).
 */
function openReports(): void {
  const host = (window as unknown as { olvaDesktop: { send(channel: string, payload?: unknown): void } })
    .olvaDesktop;
  const { send } = host;
  // The document is still empty here.
  const marks = () => document.documentElement.dataset;
  const takeKey = (event: Event): void => {
    if (!marks()["report"]) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const name of ["keydown", "keypress", "keyup"]) addEventListener(name, takeKey, true);
  host.send = (channel, payload) => {
    send(channel, payload);
    if (channel !== "ui-print-open" || !marks()["reports"]) return;
    // Any other stays open, and its reader sees which window has his keys.
    const { data, opts } = payload as PrintWindow;
    if (!opts.autoPrint && !(data as PrintJob["data"])?.export) return;
    setTimeout(() => {
      marks()["report"] = "open";
      setTimeout(
        () => {
          delete marks()["report"];
          dispatchEvent(new Event("focus"));
        },
        1200 + 1000 * Math.random(),
      );
    }, 200);
  };
}

export interface Outcome {
  seed: number;
  keys: string;
  marks: number;
  lost: number;
  prints: number;
  lostPrints: number;
  /** Reports have taken keys, so that something had to get lost. */
  hasReports: boolean;
  /** What must never happen. */
  faults: string[];
}

export interface Hands {
  /** `pause` lies between two steps, for hands that wait until all is done. */
  run(seed: number, options?: { pause?: number }): Promise<Outcome>;
  close(): Promise<void>;
}

/** Whether anything is still on its way, or asks. */
const look = (page: Page) =>
  page.evaluate(() => {
    const { Store, selBusy } = window.ui;
    const state = Store.instance.getState();
    const question = document.querySelector("[role=dialog], [role=alertdialog]");
    const isWorking = selBusy(state).active > 0 || state.get("search").get("status") === "emitted";
    const record = document.querySelector(".session .dekurz")?.textContent ?? "";
    return {
      isWorking,
      question: question?.textContent ?? "",
      trace: `${location.hash} ${record} ${document.querySelector(".search-bar")?.textContent}`,
    };
  });

export async function openHands(): Promise<Hands> {
  const practice = await openPractice();
  let desktop!: Desktop;
  const doctor: PracticeWindow = await practice.openWindow("doktor", async (page) => {
    // What `tsx` compiles asks for it.
    await page.addInitScript("globalThis.__name = (value) => value");
    desktop = await installDesktop(page);
    await page.addInitScript(openReports);
  });
  const { page } = doctor;
  await doctor.open(practice.patients[0]!.id);
  // The last option of this print is to do it by itself.
  await doctor.press("Control+p").type("lekarska").found().press("Control+Shift+p").inForm();
  await doctor.press("Tab", "Tab", "Tab", "Space", "Control+Enter").inEditor();
  const patients = names.map((name) => practice.patients.find((one) => plainName(one) === name)!);
  let requests = 0;
  page.on("request", (request) => {
    if (request.url().includes("/api/")) requests++;
  });
  for (const name of ["requestfinished", "requestfailed"] as const) {
    page.on(name as "requestfinished", (request) => {
      if (request.url().includes("/api/")) requests--;
    });
  }
  const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

  /** So many times 200 ms without a change: a slow hand needs longer for its next key, and is known by that. */
  let patience = 5;
  /** Answers questions a second or two after the last key, until nothing is left to be done. Gives how many there were. */
  const settle = async (): Promise<number> => {
    let answers = 0;
    let last = "";
    for (let calm = 0, turns = 0; calm < patience && turns < 300; turns++) {
      await wait(200);
      const { isWorking, question, trace } = await look(page);
      const isCalm = !isWorking && requests <= 0 && trace + question === last;
      last = trace + question;
      calm = isCalm ? calm + 1 : 0;
      if (calm < patience || !question) continue;
      if (question.includes("Pokračovať")) answers++;
      await page.keyboard.press("Enter");
      calm = 0;
    }
    return answers;
  };

  const before = new Map<string, Set<string>>();
  const records = async () =>
    (await Promise.all(patients.map(({ id }) => practice.records(id)))).map((all, at) =>
      all.filter(({ id }) => !before.get(patients[at]!.id)?.has(id)),
    );
  for (const { id } of patients) {
    before.set(id, new Set((await practice.records(id)).map((record) => record.id)));
  }

  /** As in the morning: nothing is written, and one patient waits. */
  const clean = async (): Promise<void> => {
    practice.line.slow(0);
    for (const record of (await records()).flat()) {
      await practice.call("DELETE", `/hrs/${record.id}/reporting`);
      await practice.call("DELETE", `/hrs/${record.id}`);
    }
    await doctor.reload();
    await page.evaluate((patient) => {
      const { Store, createCbAddPatientFromStoreToStack, redStackDeletePatient, selStackPatients } =
        window.ui;
      for (const { id } of selStackPatients(Store.instance.getState()))
        Store.instance.dispatch(redStackDeletePatient(id));
      createCbAddPatientFromStoreToStack(patient)();
    }, patients[waiting]!);
    await doctor.dispatch("sagaStackForceSave");
    await doctor.open(patients[1]!.id);
    await doctor.saved();
    await desktop.got();
  };

  return {
    async run(seed, { pause } = {}) {
      await clean();
      const hasReports = seed % 4 === 0;
      await page.evaluate((has) => {
        document.documentElement.dataset["reports"] = has ? "x" : "";
      }, hasReports);
      const random = randomFrom(seed);
      const isHunting = [0, 5].includes(seed % 16);
      const readsNumbers = [4, 6].includes(seed % 16);
      patience = isHunting || readsNumbers ? 11 : 5;
      const { steps, marks, prints } = plan(random, patients, (isHunting ? 2 : 6) + Math.floor(random() * 4));
      const slowest = random() * 150;
      const gapBehind = (key: string, shortest: number): number => {
        const chance = random();
        if (isHunting) return 300 + 600 * chance;
        return readsNumbers && /^\d$/.test(key) ? 700 + 600 * chance : shortest + slowest * chance;
      };
      const press = (all: readonly string[], shortest = 0) => {
        let at = 0;
        return strike(page, all, () => gapBehind(all[at++] ?? "", shortest));
      };
      const keys = steps.map((step) => `${step.name}: ${step.keys.join(" ")}`).join("\n");
      let answers = 0;
      const listening = setInterval(() => practice.line.slow(random() < 0.4 ? 0 : random() * 750), 500);
      const isFlowing = pause === undefined && !hasReports;
      if (isFlowing) {
        await press(steps.flatMap((step) => step.keys));
        await wait(1000);
      }
      for (const step of isFlowing ? [] : steps) {
        await press(step.keys, 60);
        // Keys that come before the report are heard.
        if (hasReports && /^(tlač|export)/.test(step.name)) {
          const report = page.locator("html[data-report]").waitFor({ timeout: 3000 });
          const hasCome = await report.then(
            () => true,
            () => false,
          );
          // Who waits for his paper in vain looks up, and sees who is open.
          if (!hasCome) break;
        }
        await wait(pause ?? 0);
        if (/Pokračovať/.test((await look(page)).question)) answers += await settle();
      }
      answers += await settle();
      clearInterval(listening);
      practice.line.slow(0);
      await doctor.press("F7");
      await settle();
      await doctor.saved();

      const faults: string[] = [];
      const found = await records();
      for (const [at, all] of found.entries()) {
        // What was meant for the search line stands in no record either.
        const texts = all.flatMap(({ data }) => [...(data?.["t"] ?? []), ...(data?.["z"] ?? [])]);
        for (const { value } of texts) {
          const text = String(value["t"]?.value ?? value["z"]?.value ?? "");
          const plain = text.replace(/<[^>]*>|&nbsp;|q[wx]{10}q/g, "").trim();
          // A report may have taken a part of a mark.
          const isPart = hasReports && marks.some((one) => one.patient === at && one.text.includes(plain));
          const rest = isPart ? "" : plain;
          if (rest) faults.push(`"${rest}" stands with ${names[at]}`);
        }
      }
      const written = found.map((all) => JSON.stringify(all.map(({ data, summary }) => [data, summary])));
      for (const [at, text] of written.entries()) {
        for (const [piece] of text.matchAll(/[qwx]{2,}/g)) {
          for (const whole of piece.match(/q[wx]{10}q/g) ?? []) {
            const owner = marks.find((mark) => mark.text === whole)?.patient;
            if (owner !== at) faults.push(`${whole} of ${names[owner ?? -1]} stands with ${names[at]}`);
          }
        }
      }
      const isThere = marks.map(({ text, patient }) => written[patient]!.includes(text));
      const firstLost = isThere.indexOf(false);
      if (!hasReports && firstLost >= 0 && isThere.lastIndexOf(true) > firstLost)
        faults.push("a mark is lost in the middle");
      const jobs = (await desktop.got()).filter(([channel]) => channel === "ui-print-open");
      const printed = jobs.map(([, payload]) => {
        const { p } = (payload as { data: NonNullable<PrintJob["data"]> }).data;
        return patients.findIndex(({ code }) => code === p?.code);
      });
      let next = 0;
      for (const [at, patient] of printed.entries()) {
        const found = prints.indexOf(patient, next);
        if (found < 0) faults.push(`print ${at + 1} is of ${names[patient]}, who was not meant`);
        else next = found + 1;
      }
      const unread = found.flat().filter(({ state, data }) => state === 1 && !data?.["vv"]).length - answers;
      if (unread > 0) faults.push(`${unread} closed unread`);
      faults.push(...doctor.faults.splice(0));
      const lost = isThere.filter((is) => !is).length;
      const lostPrints = Math.max(0, prints.length - printed.length);
      return { seed, keys, marks: marks.length, lost, prints: prints.length, lostPrints, hasReports, faults };
    },
    close: () => practice.close(),
  };
}
