/** Requests for prescriptions: how they are listed, and which one a record answers. */
import type { SheetDef } from "../../shared/types/grid.ts";
import type { Hr } from "../../shared/types/record.ts";

/** Each row can become a record, which bears the request's id in a link. */
export const requestsGrid = {
  label: "Požiadavky na vystavenie receptu",
  defaultAction: "createDekurz",
  rowToSectionsTransform: "ecasenkaRequest",
  templates: ["pacient-poziadavka"],
  sections: ["t", "link"],
  storeLastTemplate: "ecasenkaRequest",
  fields: { id: { hide: true } },
} satisfies SheetDef;

/** The id of the request that a record was made for. */
export function requestOf({ data }: Hr): string | undefined {
  // A list keeps what was chosen beside what it shows.
  const isOurs = ({ value, props }: { value?: unknown; props?: { propValue?: unknown } } = {}) =>
    value === "ecasenka" || props?.propValue === "ecasenka";
  const link = data?.["link"]?.find(({ value }) => isOurs(value["label"]));
  const id = link?.value["ref"]?.value;
  return id ? String(id) : undefined;
}
