/** What can be done with a patient of the waiting room, by key and in the menu of his line. */
import { searchAndFollow } from "../../commands/follow.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { sagaShowPatientInfo } from "../../reducers/patient.ts";
import { endCharacter } from "../../reducers/search.ts";
import {
  redStackDeletePatient,
  redStackMoveToList,
  redStackReorderPatients,
  type StackPatient,
  sagaStackForceSave,
} from "../../reducers/stack.ts";
import { dispatch } from "../elements/use-store.ts";

export type Entry = StackPatient & { id: string; past: boolean };

interface Deed {
  label(entry: Entry): string;
  keys?: string;
  /** A key that is held down goes on with it. */
  isRepeated?: boolean;
  /** `place` is that of the line among those shown. */
  isOffered?(entry: Entry, place: number): boolean;
  run(entry: Entry): void;
}

const isWaiting = ({ past }: Entry): boolean => !past;
const move =
  (direction: "up" | "down" | "first") =>
  ({ id }: Entry): void =>
    dispatch(redStackReorderPatients({ patient: id, direction }));

/** The search line finds him, as if his name had been typed; the reason becomes the title of a new record. */
export function openPatient({ id, code, reason }: Entry): void {
  // Others may have the same name: then the user sees them, and chooses.
  const isUncertain = !code;
  searchAndFollow({
    query: `${id}${endCharacter}`,
    isOpen: isUncertain,
    focusEditor: isUncertain,
    follow: "initCurrentPatient",
    followParams: { title: reason },
  });
}

/** Those with a key of the list itself. */
export const changes: readonly (Deed & { keys: string })[] = [
  {
    label: () => "Vybav skôr",
    keys: hotkeyMap.stackMovePatientUp,
    isRepeated: true,
    isOffered: isWaiting,
    run: move("up"),
  },
  {
    label: () => "Vybav neskôr",
    keys: hotkeyMap.stackMovePatientDown,
    isRepeated: true,
    isOffered: isWaiting,
    run: move("down"),
  },
  {
    label: () => "Vybav hneď",
    keys: hotkeyMap.stackMovePatientFirst,
    isOffered: (entry, place) => isWaiting(entry) && place > 0,
    run: move("first"),
  },
  {
    label: ({ past }) => (past ? "Čakajúci" : "Vybavené"),
    keys: hotkeyMap.stackMovePatientToList,
    run: ({ id, past }) => dispatch(redStackMoveToList({ query: id, to: past ? "waiting" : "past" })),
  },
  {
    label: () => "Zmazať z čakárne",
    keys: hotkeyMap.delete,
    run: ({ id }) => {
      dispatch(redStackDeletePatient(id));
      dispatch(sagaStackForceSave());
    },
  },
];

export const menu: readonly Deed[] = [
  { label: () => "Otvoriť pacienta", keys: hotkeyMap.enter, run: openPatient },
  {
    label: () => "Informácie",
    isOffered: ({ code }) => Boolean(code),
    run: ({ code }) => dispatch(sagaShowPatientInfo({ patientCode: code as string })),
  },
  ...changes,
];
