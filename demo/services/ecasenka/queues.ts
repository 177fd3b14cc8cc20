/** The queues of the demo practice: people take tickets, and are called one after another. */
import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import type { EcasenkaPerson, EcasenkaQueue } from "../../../shared/types/ecasenka.ts";
import type { DemoPatient } from "../../cast.ts";

/**
 * Called people stay in the list: `handled` counts how many from its start have had their turn, so
 * `tickets[handled]` is the next one waiting.
 */
interface Queue extends Required<Pick<EcasenkaQueue, "idradu" | "nazovradu" | "marezervacie">> {
  tickets: EcasenkaPerson[];
  handled: number;
}

/**
 * A request counts as open while `stav` is "nova".
 */
export interface Request {
  id: string;
  stav: string;
  [column: string]: string;
}

/**
 * This is written to the file whole as JSON, so it may hold only what survives `JSON.stringify`.
 */
interface Day {
  date: string;
  queues: Queue[];
  requests: Request[];
}

/** What the service answers when it can't do what it was asked for. */
export class Refusal extends Error {
  /**
   * Goes out as the `error` field of the answer, with the message as `errmsg`.
   */
  readonly code: string;
  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

const shownNext = 3;
const firstHour = 7;
/**
 * Half-hour steps from 07:00: the twentieth time is 16:30.
 */
const reservedTimes = 20;

/**
 * Local date without a time, so that a kept file counts as current until local midnight.
 */
const today = (): string => new Date().toDateString();

/**
 * Each name below must occur in the cast, because taking fields from a patient who wasn't found
 * throws.
 */
function newDay(cast: DemoPatient[]): Day {
  const known = (lastName: string, text = "", smsinfo = false): EcasenkaPerson => {
    const { firstName, rc, telephone } = cast.find((one) => one.lastName === lastName) as DemoPatient;
    return { priezvisko: lastName, meno: firstName, rc: String(rc), tel: String(telephone), text, smsinfo };
  };
  // Numbers follow the position, starting at 1; `take` goes on with the same rule.
  const numbered = (people: EcasenkaPerson[]) => people.map((person, at) => ({ cislo: at + 1, ...person }));
  // Not everybody is a known patient: the fourth has only a telephone and a text, and the last
  // nothing but a number.
  const visits = [
    known("Breza", "kontrola tlaku", true),
    known("Topoľ", "výsledky z laboratória"),
    known("Klenová", "", true),
    { tel: "+421900009999", text: "prvá návšteva" },
    known("Agát"),
    {},
  ];
  const samples = [known("Dubový", "INR"), known("Javorina"), known("Malinová", "glykémia", true)];
  const wish = (id: string, lastName: string, liek: string): Request => {
    const { priezvisko = "", meno = "", rc = "" } = known(lastName);
    return { id, stav: "nova", priezvisko, meno, rc, liek };
  };
  return {
    date: today(),
    queues: [
      { idradu: "odb", nazovradu: "Odbery", marezervacie: false, tickets: numbered(samples), handled: 0 },
      { idradu: "amb", nazovradu: "Ambulancia", marezervacie: true, tickets: numbered(visits), handled: 0 },
    ],
    requests: [wish("4711", "Dubový", "Perindopril 5 mg"), wish("4712", "Klenová", "Ibalin 400 mg")],
  };
}

export class Queues {
  readonly #file: string;
  readonly #day: Day;

  /** As they were when the service stopped, or those of a new day. */
  constructor(file: string, cast: () => DemoPatient[]) {
    // The cast is asked for only if there is no file or it is from another day.
    const kept: Day | undefined = existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : undefined;
    this.#file = file;
    this.#day = kept?.date === today() ? kept : newDay(cast());
  }

  /**
   * Writing beside the file and then renaming keeps the previous state readable if the service
   * stops in the middle of writing.
   */
  #save(): void {
    writeFileSync(`${this.#file}.new`, JSON.stringify(this.#day));
    renameSync(`${this.#file}.new`, this.#file);
  }

  /**
   * The id comes unchecked from a request body, so an unknown or missing one ends in a refusal and
   * not in a crash.
   */
  #queue(id: unknown): Queue {
    const queue = this.#day.queues.find(({ idradu }) => idradu === id);
    if (!queue) throw new Refusal("neznamy_rad", "Taký rad v ambulancii nie je.");
    return queue;
  }
  /**
   * With the queues of a new day "amb" passes and "odb" is refused.
   */
  #reserved(id: unknown): Queue {
    const queue = this.#queue(id);
    if (!queue.marezervacie) throw new Refusal("bez_rezervacii", "Rad nemá rezervácie.");
    return queue;
  }

  status(): EcasenkaQueue[] {
    // Requests belong to no particular queue, so each queue with reservations shows the same
    // count.
    const open = this.#day.requests.filter(({ stav }) => stav === "nova").length;
    return this.#day.queues.map(({ idradu, nazovradu, marezervacie, tickets, handled }) => ({
      idradu,
      nazovradu,
      marezervacie,
      recepty: marezervacie ? open : 0,
      pocet: tickets.length,
      pocetvybavenych: handled,
      nasleduje: tickets.slice(handled, handled + shownNext),
    }));
  }

  /** The next person, or with -1 the one before the last called. */
  call(id: unknown, step: 1 | -1): EcasenkaPerson {
    // `handled` is also the number of the last called. From 2, step 1 gives 3 and returns
    // `tickets[2]`; step -1 gives 1 and returns `tickets[0]`. Going back from 1 leaves nobody
    // called, hence the empty person. Both limits are checked before anything is changed or saved.
    const queue = this.#queue(id);
    const handled = queue.handled + step;
    if (handled > queue.tickets.length) throw new Refusal("prazdny_rad", "V rade už nikto nečaká.");
    if (handled < 0) throw new Refusal("zaciatok_radu", "Z radu ešte nikto nebol zavolaný.");
    queue.handled = handled;
    this.#save();
    return queue.tickets[handled - 1] ?? {};
  }

  take(id: unknown, person: EcasenkaPerson): void {
    const { tickets } = this.#queue(id);
    // `cislo` comes last so that it overrides a number that the person brings along.
    tickets.push({ ...person, cislo: tickets.length + 1 });
    this.#save();
  }

  /** Open requests for prescriptions. */
  requests(id: unknown): Request[] {
    // Called for its refusal alone; the list is the same for any queue that passes.
    this.#reserved(id);
    return this.#day.requests.filter(({ stav }) => stav === "nova");
  }

  changeRequest(id: unknown, state: unknown): void {
    const request = this.#day.requests.find((one) => one.id === id);
    if (!request) throw new Refusal("neznama_poziadavka", "Požiadavka neexistuje.");
    // Any ending after "vybaveny" is kept as sent. "nova" is refused, so a handled request can't
    // be opened again.
    if (typeof state !== "string" || !state.startsWith("vybaveny"))
      throw new Refusal("zly_stav", "Taký stav požiadavka nemá.");
    request.stav = state;
    this.#save();
  }

  /** Every quarter of an hour in the morning, and some in the afternoon. */
  freeTimes(id: unknown, day: unknown): { datum: unknown; volne: [number, string][] } {
    this.#reserved(id);
    if (!/^\d{4}-\d{2}-\d{2}$/.test(String(day))) throw new Refusal("zly_datum", "Dátum nemá správny tvar.");
    const times = Array.from({ length: reservedTimes }, (_, at): [number, string] => {
      const hour = firstHour + Math.floor(at / 2);
      // Reserved tickets count from 100, apart from the terminal's small numbers: `at` 3 gives 103
      // at 08:30.
      return [100 + at, `${String(hour).padStart(2, "0")}:${at % 2 ? "30" : "00"}`];
    });
    // Leaves gaps as if some times were taken: 102, 105 and so on up to 117 drop out, and 14 of 20
    // remain.
    return { datum: day, volne: times.filter(([ticket]) => ticket % 3 > 0) };
  }
}
