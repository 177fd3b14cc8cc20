/*
 * Builds the appointment section, where duration, display and style follow the chosen appointment
 * type. Those three fields look up the type's list item and read the setting that bears their own
 * name. Calendars come from the application data and the default time from the user's preferences.
 * Rendering first makes sure that the section has an `objId`.
 */
import { sameText } from "../../../../shared/scalar.ts";
import type { SectionData } from "../../data/index.ts";
import type { RecordEditor } from "../../editor-interface.ts";
import {
  Field,
  FieldDateTime,
  FieldList,
  FieldN,
  isListItem,
  type ListItem,
  unitsOfTime,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { uniqueId } from "../../unique-id.ts";
import { propValue } from "../rules.ts";

/**
 * Serves both the type field and the first lookup of its settings, so the defaults agree before
 * anything is chosen.
 */
const DEFAULT_TYPE = "O";
const DEFAULT_TIME = "07:00";

/** Nothing for a setting that the appointment type lacks. */
function settingOf(field: FieldN, typeId: unknown): number | undefined {
  const types = field.parent?.byName()["type"] as FieldList;
  const type = types.values.filter(isListItem).find(({ id }) => sameText(id, typeId));
  // The field's name is the key: "duration" reads the item's `duration`. An unknown type gives
  // undefined.
  return (type as { [setting: string]: unknown } | undefined)?.[field.name] as number | undefined;
}

/** Follows the chosen appointment type. */
const ofType = (name: "duration" | "display" | "style", title: string, help = "") =>
  new FieldN(name, title, help)
    .setDefault((field: FieldN) => settingOf(field, DEFAULT_TYPE))
    .setCalc(["type"], (data: SectionData, field: FieldN) => settingOf(field, propValue(data, "type")));

/**
 * Turns an object keyed by id into list items: `{ a: { label: "B" } }` becomes id "a" with label
 * "B". Without data the list is empty.
 */
const calendars = (field: Field): ListItem[] =>
  Object.entries<{ label: string }>(field.getAppData("appointmentCals")() ?? {}).map(([id, { label }]) => ({
    id,
    label,
  }));

export class SectionObjednanie extends Section {
  constructor() {
    // The first calendar is the default, and the choice is shown only when there are at least two.
    super("obj", "Objednanie", "Termín objednania pacienta na vyšetrenie/liečbu", [
      new FieldList("type", "", "", "appointmentTypes").allowUserOverride().setDefault(DEFAULT_TYPE),
      new FieldList("cal", "kalendár", "", calendars)
        .setDefault((field: FieldList) => (field.values[0] as ListItem | undefined)?.id)
        .showIf((_data, field: FieldList) => field.values.length > 1),
      new FieldDateTime("time", "termín").ahead().ofOneCase(),
      ofType("duration", "trvanie", "dĺžka trvania v minútach").measuredIn(
        unitsOfTime({ minutes: 1, hours: 60 }),
      ),
      new Field("text", "poznámka", "iná poznámka k termínu"),
      ofType("display", "zobrazenie"),
      ofType("style", "štýl"),
    ]);
    this.keptOnInsert = ["type"];
    let timeOfDay: string | undefined;
    // Runs when a default time is requested, so the constructor does not need the user to be known
    // yet.
    this.byName<FieldDateTime>("time").defaultTime(() => {
      timeOfDay ??= this.getAppData("currentUser")()?.prefs?.calendar_prefs?.minTime as string | undefined;
      // Also replaces an empty preference. Whatever comes out is kept for this section, so a
      // preference changed later has no effect on it.
      timeOfDay ||= DEFAULT_TIME;
      return timeOfDay;
    });
  }

  /** The calendar finds the section's appointment by `objId`. */
  override toHtml(idOrEditor?: string | number | Pick<RecordEditor, "_getNextSectionId">): string {
    // Set before rendering, so the output can carry it. An existing id is kept, which lets
    // repeated rendering refer to the same appointment.
    if (!this.getProp("objId")) this.setProp("objId", uniqueId());
    return super.toHtml(idOrEditor);
  }
}
