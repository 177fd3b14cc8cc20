/** What can be done with the patient of a row. */
import type { GridData, GridRow, SheetDef } from "../../../shared/types/grid.ts";
import type { PrintTemplate } from "../../../shared/types/print.ts";
import { uiOpenDocById, uiOpenPatient } from "../runtime/main-window.ts";

type ActionName = NonNullable<SheetDef["defaultAction"]>;

export interface RowAction {
  name: ActionName;
  label: string;
  run(): void;
}

const actions: readonly {
  name: ActionName;
  label: string;
  /** Mode in which the main window opens the patient, and what its search does with him. */
  mode: string;
  follow: string;
}[] = [
  {
    name: "openDemographics",
    label: "Editácia údajov pacienta",
    mode: "demographics",
    follow: "open-demographics",
  },
  { name: "createDekurz", label: "Vytvoriť nový dekurz", mode: "session", follow: "open-session" },
  { name: "openHistory", label: "Otvoriť históriu", mode: "history", follow: "open-history" },
];

const queries: { [column: string]: (value: string) => string } = {
  rc: (value) => value,
  email: (value) => `@pacient email=${value}`,
  tel: (value) => `@pacient tel=${value}`,
};
for (const [name, same] of Object.entries({ rč: "rc", telephone: "tel", telefon: "tel", telefón: "tel" }))
  queries[name] = queries[same]!;

/** How the search line finds the patient: by the first column that knows him. */
function queryOf(row: GridRow, { schema }: GridData): string | undefined {
  for (const { name } of schema) {
    const column = name.trim().toLowerCase();
    if (!Object.hasOwn(row, name) || !Object.hasOwn(queries, column)) continue;
    const value = String(row[name] ?? "").trim();
    return value ? queries[column]?.(value) : undefined;
  }
  return undefined;
}

/** What a new visit takes over from a request of the waiting room. */
const transforms: {
  [name in NonNullable<SheetDef["rowToSectionsTransform"]>]: (row: GridRow, def: SheetDef) => object;
} = {
  ecasenkaRequest: (row, { sections = [] }) => {
    const lines = Object.entries(row).flatMap(([name, value]) =>
      name === "id" ? [] : `${name}: ${value ?? ""}`,
    );
    return {
      sections: {
        ...(sections.includes("t") && { t: lines.join("\n") }),
        ...(sections.includes("link") && { link: { label: "ecasenka", ref: String(row["id"] ?? "") } }),
      },
    };
  },
};

export function actionsOf(
  row: GridRow,
  data: GridData,
  def: SheetDef,
  template: PrintTemplate["doc"] | undefined,
): RowAction[] {
  // The overviews that look for wrong birth numbers name the patient in a column that one sees.
  const patient = row["_idp"] || row["id_"];
  if (patient) {
    const id = String(row["_idhr"] ?? "").trim() || String(patient).trim();
    return actions.map(({ name, label, mode }) => ({ name, label, run: () => uiOpenDocById(id, mode) }));
  }
  const query = queryOf(row, data);
  if (!query) return [];
  const { rowToSectionsTransform: transform = "" } = def;
  const visit = {
    ...(template && { template }),
    ...(Object.hasOwn(transforms, transform) && transforms[transform as keyof typeof transforms](row, def)),
  };
  return actions.map(({ name, label, follow }) => ({
    name,
    label,
    run: () =>
      name === "createDekurz"
        ? uiOpenPatient(query, follow, false, "grid-view-patient", visit)
        : uiOpenPatient(query, follow),
  }));
}
