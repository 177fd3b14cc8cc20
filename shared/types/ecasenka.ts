/** What the waiting-room service eČasenka says of a practice's queues. Of more than this nobody may rely on. */
export interface EcasenkaQueue {
  idradu?: string | number;
  nazovradu?: string;
  /** Times can be reserved in it. */
  marezervacie?: boolean;
  /** Requests for prescriptions that nobody has handled. */
  recepty?: number;
  /** Tickets of the day, and those of them that were handled. */
  pocet?: number;
  pocetvybavenych?: number;
  nasleduje?: readonly EcasenkaPerson[];
}

export interface EcasenkaPerson {
  /** Ticket number. */
  cislo?: string | number;
  priezvisko?: string;
  meno?: string;
  /** Birth number. */
  rc?: string;
  tel?: string;
  text?: string;
  /** He gets text messages about his turn. */
  smsinfo?: boolean;
}
