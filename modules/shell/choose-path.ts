/** Where to find a folder, or a place for a file, when the system has no program that asks for it. */
import { join } from "node:path";
import { fileName } from "./files.ts";
import { Folders, type OpenFolder, Refusal } from "./folders.ts";
import { readOwnPage } from "./own-page.ts";
import { openQuestion } from "./question.ts";
import { toText } from "./wire.ts";

const page = readOwnPage(join(import.meta.dirname, "choose-path.html"));

/** What the user wants, in the folder that is open. */
type Wish =
  | { wish: "open"; path: string }
  | { wish: "make"; name: string }
  /** The name of the file, if one is asked for. */
  | { wish: "choose"; path: string; name?: string; mayReplace?: boolean };

/** What he sees next. */
type Answer = { opened: OpenFolder } | { refused: string } | { replaces: string };

/** The path of a folder, or with a proposed `name` that of a file, which may be there; nothing when he cancels. */
export function choosePath(
  title: string,
  start: string,
  name?: string,
  folders = new Folders(),
): Promise<string | undefined> {
  let chosen: string | undefined;
  let opened: OpenFolder;

  async function follow(wish: Wish): Promise<Answer | undefined> {
    if (wish.wish === "make") return { opened: await folders.make(opened.path, wish.name) };
    const path = folders.path.resolve(opened.path, wish.path);
    if (wish.wish === "open") return { opened: await folders.open(path) };
    if ((await folders.kindOf(path)) !== "folder") throw new Refusal(`Taký adresár nie je: ${path}`);
    const target = wish.name === undefined ? path : folders.pathOf(path, wish.name);
    const there = wish.name === undefined ? undefined : await folders.kindOf(target);
    if (there === "folder") throw new Refusal(`„${wish.name}“ je adresár. Zadajte iný názov.`);
    if (there && !wish.mayReplace) return { replaces: target };
    chosen = target;
    return undefined;
  }

  const globals = { asked: { title, name: name === undefined ? null : fileName(name) } };
  return openQuestion({ page, globals, size: [680, 480] }, async (say) => {
    opened = await folders.openNearest(folders.path.resolve(start));
    // A drive that doesn't answer keeps nobody from his folder.
    void folders.places().then((places) => say(`showPlaces(${toText(places)})`));
    let answer: Answer | undefined = { opened };
    while (answer) {
      if ("opened" in answer) opened = answer.opened;
      const wish: Wish | undefined = await say<Wish>(`show(${toText(answer)})`);
      if (!wish) return undefined;
      answer = await follow(wish).catch((error) => {
        if (error instanceof Refusal) return { refused: error.message };
        throw error;
      });
    }
    return chosen;
  });
}
