/*
 * Turns the arguments of a main window call into an event object and back. Both directions read
 * the same table of names, so a name's position there is the argument's position, and reordering
 * one entry changes both.
 */
import type { MainWindow } from "./types/print.ts";

type Call = keyof MainWindow;

/**
 * The arguments' names. In the desktop a call of a report window is an event with these members; without names the
 * only argument is the event itself.
 */
const argumentNames: { [Name in Call]: readonly string[] } = {
  qzOpenDocById: ["docId", "targetMode"],
  qzMsgPrint2Ui: ["action", "payload"],
  qzDispatchSearch: ["query", "follow", "followParams", "context", "contextParams"],
  qzSetActivePrintProfile: ["profileId"],
  qzOpenPrintWindow: ["data", "opts"],
  qzDispatchUiMessage: ["text", "id", "processId", "severity", "modal"],
  qzPrintPaged: ["partIdx", "partsCount", "message", "opts"],
  qzPrintAll: [],
  qzSaveToDisk: ["files", "finalMessage"],
  qzGetTemplates: ["tags"],
  qzLendKeys: [],
  qzTakeKeysBack: [],
};

/**
 * The table's type demands an entry for each key of `MainWindow`, so this list can't miss a call.
 */
export const mainWindowCalls = Object.keys(argumentNames) as Call[];

export function callToEvent<Name extends Call>(name: Name, args: Parameters<MainWindow[Name]>): object {
  const names = argumentNames[name];
  // Without names the first argument is itself the event; a call without arguments gives an empty
  // object.
  if (!names.length) return (args[0] ?? {}) as object;
  return Object.fromEntries(names.map((argument, index) => [argument, args[index]]));
}

export function eventToCall<Name extends Call>(name: Name, event: object): Parameters<MainWindow[Name]> {
  const names = argumentNames[name];
  const members = event as { [argument: string]: unknown };
  // Members are picked by name, so their order in the event doesn't matter; a missing one becomes
  // undefined in its place.
  return (names.length ? names.map((argument) => members[argument]) : [event]) as Parameters<
    MainWindow[Name]
  >;
}
