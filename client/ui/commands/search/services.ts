/** The parts that carry out some of the actions; what none has brought yet is not offered. */
import type { Store } from "../../features/store-adaptor.ts";
import type { SearchItem } from "../../reducers/search.ts";

export interface SearchActionServices {
  executeWithSetup(table: unknown, store: Store, index: number, item: SearchItem, actions: string[]): void;
  executeWithOutSetup(table: unknown, store: Store, index: number, item: SearchItem, isExport: boolean): void;
  /** Address of the drug portal. */
  drugPortal: string;
  /** Asks whether waiting patients go on into the new day. */
  askForNewStack(): Promise<"yes" | "no" | "cancel">;
}
export const services: Partial<SearchActionServices> = {};
export const provideSearchActions = (provided: Partial<SearchActionServices>): void => {
  Object.assign(services, provided);
};
