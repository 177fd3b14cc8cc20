/** What can be done with a record of the history, and with a section of one that is no longer open. */
import { parseValue } from "../../../../lib/qzeditors/data/read.ts";
import { getOlvaSections } from "../../../../lib/qzeditors/olva-setup/index.ts";
import { SECTION_PRIORITIES } from "../../../../lib/qzeditors/sections/priorities.ts";
import type { SectionHistoryAction } from "../../../../lib/qzeditors/sections/section.ts";
import { hrStates } from "../../../../shared/cs.ts";
import * as callbacks from "../../commands/callbacks.ts";
import { Store } from "../../features/store-adaptor.ts";
import { type FormField, type PromptForm, prompt } from "../../libs/prompt.ts";
import {
  patientModes,
  redToggleSessionExpanded,
  sagaDevDeleteHrs,
  selCurrentPatientId,
} from "../../reducers/patient.ts";
import type { ContextMenuEntry } from "../components/context-menu.ts";
import { dispatch } from "../elements/use-store.ts";
import { hotkeys } from "../hotkeys/hotkeys.ts";
import type { HistoryEntry } from "./history-entries.ts";

/**
 * Two entries depend on the record's state. One that is closed offers editing of its reporting,
 * one in another state offers editing of the record itself, so exactly one of the two is in the
 * menu.
 */
export function recordMenu({ _storeKey, slice }: HistoryEntry, patientId: string): ContextMenuEntry[] {
  const isClosed = slice.state === hrStates.closed;
  const rows: (ContextMenuEntry & { isAvailable?: boolean })[] = [
    {
      icon: "print",
      label: "Tlač",
      callback: () => hotkeys.executeAction("showPrintOutputs"),
    },
    {
      icon: "mode_edit",
      label: "Upravovať dekurz",
      isAvailable: !isClosed,
      callback: callbacks.createCbNavigateToEditDekurz(_storeKey),
    },
    {
      icon: "account_balance",
      label: "Upravovať výkazníctvo",
      isAvailable: isClosed,
      callback: callbacks.createCbNavigateToReporting(_storeKey, patientModes.MODE_REPORTING_PROPER),
    },
    {
      icon: "delete",
      label: "Zmazať dekurz",
      callback: () => dispatch(sagaDevDeleteHrs({ hrIds: [_storeKey], redirectToHistory: true })),
    },
    {
      icon: "expand_less",
      label: "Rozbaliť všetko",
      callback: () => dispatch(redToggleSessionExpanded({ patientId, sessionId: true })),
    },
    {
      icon: "expand_more",
      label: "Zabaliť všetko",
      callback: () => dispatch(redToggleSessionExpanded({ patientId })),
    },
  ];
  // An entry without isAvailable counts as available through the default, so only an explicit
  // false takes it out.
  return rows.filter(({ isAvailable = true }) => isAvailable);
}

type AnswerHandler = (values: { [name: string]: unknown }) => void;

/**
 * The patient's id is read before the wait and again after it, because another patient can be
 * opened while the prompt stands. An answer that comes after such a change is dropped, as is a
 * prompt that ends without output; onAnswer is not called then.
 */
async function ask(
  header: string,
  view: string,
  fields: { [name: string]: FormField },
  onAnswer: AnswerHandler,
) {
  const form = { view: view as PromptForm["view"], fields };
  const patientId = selCurrentPatientId(Store.instance.getState());
  const { output } = await prompt({ header, form });
  // The question was about the patient who was open then.
  if (output && patientId === selCurrentPatientId(Store.instance.getState())) onAnswer(output.data);
}

type Factory<Payload = unknown> = (payload: Payload, recordId: string, sectionId: string) => () => unknown;
/**
 * The cast lets a creator be found by the action's name, which is known only at run time. The
 * compiler no longer checks that the name exists or that the payload fits it, so a renamed
 * callback has to be renamed in the sections' actions too.
 */
const factories = callbacks as unknown as { [name: string]: Factory | undefined };

/** Empty where no menu opens. */
export function sectionMenu({ slice }: HistoryEntry, section: HTMLElement): ContextMenuEntry[] {
  const definition = getOlvaSections().find(({ code }) => code === section.dataset["type"]);
  const sectionId = section.dataset["xId"];
  // A section needs a known type and an id of its own, and its record an id, since the callbacks
  // address the change by both ids.
  if (slice.state === hrStates.open || !slice.id || !definition || !sectionId) return [];
  const recordId = slice.id;
  const run = <Payload>(factory: Factory<Payload> | undefined, payload: Payload): void => {
    // Where the name led to no creator, the optional call ends the whole chain, the second call
    // included, so nothing happens.
    factory?.(payload, recordId, sectionId)();
  };
  const commentLabel = "upraviť komentár";
  const comment = { value: { label: "komentár", value: section.dataset["comment"] ?? "" } };
  // Read once from the rendered section as the menu is built; the filter and the callbacks below
  // share these values.
  const values = parseValue(section.innerHTML);

  const ownEntry = ({ label, action, payload, dialog }: SectionHistoryAction): ContextMenuEntry => ({
    label,
    callback: () => {
      const factory = factories[action];
      if (!dialog) {
        run(factory, payload?.(values, section));
        return;
      }
      // The list becomes a map by name, so the answer comes back under the names that
      // dialog.payload reads. Each field starts empty.
      const fields = Object.fromEntries(dialog.fields.map((field) => [field.name, { ...field, value: "" }]));
      void ask(label, dialog.view, fields, (answer) =>
        run(factory, dialog.payload(answer as { [name: string]: string }, values, section)),
      );
    },
  });

  // The order is the comment, the priorities, then the section's own actions. Attributes are
  // texts, hence the Number before the strict comparison: with data-priority "10" the entry whose
  // val is 10 is left out, and without the attribute the one whose val is 0.
  return [
    {
      label: commentLabel,
      callback: () =>
        ask(commentLabel, "simple-text-form", comment, ({ value }) =>
          run(callbacks.createCbAlterSectionComment, { text: value }),
        ),
    },
    ...SECTION_PRIORITIES.filter(({ val }) => val !== Number(section.dataset["priority"] ?? 0)).map(
      ({ val, label }) => ({
        label,
        callback: () => run(callbacks.createCbAlterSectionPriority, { priority: val }),
      }),
    ),
    ...definition
      .getHistoryActions()
      .filter(({ isAvailable }) => !isAvailable || isAvailable(values, section))
      .map(ownEntry),
  ];
}
