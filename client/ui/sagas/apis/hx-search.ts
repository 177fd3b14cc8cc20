/*
 * Searches on the data server and in the knowledge base. A request that fails is turned by
 * `failed` into an empty result with a message, so callers read `error` instead of catching. For
 * the knowledge base the query text is signed first, with the customer's id as the key.
 */
import { installation } from "../../../../shared/installation.ts";
import type { CurrentUser } from "../../reducers/current-user.ts";
import type { SearchResult } from "../../reducers/search.ts";
import { apiS, type Query } from "./endpoint.ts";

/** The search bar shows the text in place of results. */
const failed = (error: unknown): SearchResult => ({
  items: [],
  sources: [],
  error: "Nastal problém so serverom, prosím kontaktujte správcu.",
  errorDetail: String(error),
});

export const searchInCodesystem = (query: unknown): Promise<SearchResult> =>
  apiS.get<SearchResult>("search", { query }).catch(failed);

export const searchOnHxMulti = (queries: readonly unknown[], opts?: Query): Promise<SearchResult> =>
  apiS.get<SearchResult>(["search", "multi"], { queries, opts }).catch(failed);

async function sign(text: string, key: string): Promise<string> {
  // Over plain http browsers withhold what signing needs.
  if (!crypto.subtle) return apiS.post<string>(["search", "signature"], { text });
  const encoder = new TextEncoder();
  const algorithm = { name: "HMAC", hash: "SHA-256" };
  const secret = await crypto.subtle.importKey("raw", encoder.encode(key), algorithm, false, ["sign"]);
  const signature = new Uint8Array(await crypto.subtle.sign("HMAC", secret, encoder.encode(text)));
  // Two digits for each byte: 10 gives "0a", not "a", so the signature is 64 characters long.
  return Array.from(signature, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** Searches the maker's knowledge base, which knows an installation by its id. */
export async function searchOnSpecial(query: string, currentUser: CurrentUser): Promise<SearchResult> {
  try {
    if (!installation.knowledgeBaseUrl) throw new Error("no address of the knowledge base is set");
    // The very text that is signed also goes into the address, for instance query=a+b for "a b";
    // encoding it twice could make them differ.
    const text = new URLSearchParams({ query }).toString();
    const customer = currentUser.customerInst ?? "";
    const response = await fetch(`${installation.knowledgeBaseUrl}/kb?${text}`, {
      headers: { Authorization: await sign(text, customer), "X-Olva-Info": customer },
    });
    // Without the await, an answer that is not JSON would reject past the catch below.
    return await response.json();
  } catch (error) {
    console.error(error);
    return failed(error);
  }
}
