/** The maker's store of help videos and of what users ask; outside of the practice, and not always there. */
import { installation } from "../../../../shared/installation.ts";

export interface HelpVideo {
  title: string;
  /** The address that a frame shows. */
  urlEmbed: string;
}

/** An outside service that says nothing must not keep anybody waiting. */
const patience = 15_000;

async function ask(path: string, options: RequestInit = {}): Promise<Response> {
  const answer = await fetch(`${installation.supportCloudUrl}/${path}`, {
    ...options,
    // Asked again, the browser would wait for the first answer, to take it from its store.
    cache: "no-store",
    signal: AbortSignal.timeout(patience),
  });
  if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
  return answer;
}

/** Those that can be shown, in the maker's order. */
export async function fetchHelpVideos(): Promise<HelpVideo[]> {
  const answer = await ask(`help.json?orderBy=${encodeURIComponent('"videos/order"')}`);
  const { videos } = (await answer.json()) as { videos?: { [key: string]: HelpVideo & { order?: number } } };
  return Object.values(videos ?? {})
    .filter((video) => /^https?:/.test(video?.urlEmbed ?? ""))
    .sort((a, b) => Number(a.order ?? 0) - Number(b.order ?? 0));
}

export async function sendQuestion(user: string, content: string): Promise<void> {
  await ask("user/q.json", {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ user, content, createdOn: new Date() }),
  });
}
