/** An open LevelDB store. Without a promise of an answer once it is being closed. */
export interface ReadableLevel {
  getMany(keys: string[]): Promise<(Buffer | undefined)[]>;
  /** Sees the store as it was when it began. */
  iterator(options: object): {
    next(callback: (error: Error | null | undefined, key?: string, value?: string) => void): void;
    end(callback: (error?: Error | null) => void): void;
  };
}

/** What the library keeps of a document beside its contents. */
export interface Metadata {
  id: string;
  deleted?: boolean;
  winningRev?: string;
  /** Revision to the number of the change that holds its content. */
  rev_map: { [rev: string]: number };
}

export const documentKey = (id: string): string => `\xffdocument-store\xff${id}`;
export const changeKey = (change: number): string => `\xffby-sequence\xff${String(change).padStart(16, "0")}`;

/**
 * Documents as the store holds them, in the order of the ids: whoever only passes them on need not decode and encode
 * them. Undefined for a missing one, for one that is being written at this moment, and for one with attachments, of
 * which the store holds more than anybody should get.
 */
export async function readStoredJson(store: ReadableLevel, ids: string[]): Promise<(Buffer | undefined)[]> {
  const places = (await store.getMany(ids.map(documentKey))).map((text) => {
    const { deleted, winningRev, rev_map }: Partial<Metadata> = text ? JSON.parse(text.toString()) : {};
    const change = winningRev !== undefined && deleted === false ? rev_map?.[winningRev] : undefined;
    return { winningRev, change };
  });
  const contents = await store.getMany(places.map(({ change }) => changeKey(change ?? 0)));
  return contents.map((json, index) => {
    const isWhole =
      json?.includes(`"_rev":"${places[index]?.winningRev}"`) && !json.includes('"_attachments":');
    return isWhole ? json : undefined;
  });
}
