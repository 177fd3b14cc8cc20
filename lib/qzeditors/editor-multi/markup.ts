/**
 * The markup of a record, node by node. Only nodes that changed since the last call are written anew: a record of
 * hundreds of sections is read with every key that is pressed.
 */
export class RecordMarkup {
  readonly #root: HTMLElement;
  readonly #known = new WeakMap<Node, string>();
  readonly #observer: MutationObserver;

  constructor(root: HTMLElement) {
    this.#root = root;
    this.#observer = new MutationObserver((changes) => this.#forget(changes));
    this.#observer.observe(root, { subtree: true, childList: true, characterData: true, attributes: true });
  }

  disconnect(): void {
    this.#observer.disconnect();
  }

  #forget(changes: MutationRecord[]): void {
    for (const { target } of changes) {
      let node: Node | null = target;
      while (node && node.parentNode !== this.#root) node = node.parentNode;
      if (node) this.#known.delete(node);
      else this.#forgetDetached(target);
    }
  }

  /** The node left the record since; it may come back as it is now. */
  #forgetDetached(target: Node): void {
    if (target === this.#root) return;
    for (let node: Node | null = target; node; node = node.parentNode) this.#known.delete(node);
  }

  /** One text for each section, without the marks of where the caret is. */
  read(): string[] {
    this.#forget(this.#observer.takeRecords());
    return [...this.#root.childNodes].map((node) => this.of(node));
  }

  of(node: Node): string {
    let text = this.#known.get(node);
    if (text === undefined) {
      text = serialise(node);
      this.#known.set(node, text);
    }
    return text;
  }

  /** Puts the sections there again. Those that are there already stay the elements that they are. */
  write(texts: string[]): void {
    this.read();
    const present = new Map<string, Node[]>();
    for (const node of this.#root.childNodes) {
      const text = this.of(node);
      const nodes = present.get(text);
      if (nodes) nodes.push(node);
      else present.set(text, [node]);
    }
    const template = document.createElement("template");
    const nodes = texts.map((text) => {
      const same = present.get(text)?.shift();
      if (same) return same;
      template.innerHTML = text;
      return template.content.firstChild ?? document.createTextNode("");
    });
    for (const stale of [...present.values()].flat()) (stale as ChildNode).remove();
    for (const [at, node] of nodes.entries()) {
      const there = this.#root.childNodes[at];
      if (there !== node) this.#root.insertBefore(node, there ?? null);
    }
  }
}

/** Of sections, for where the caret is or was. */
const marks = ["_focus", "_near", "_shown"];

function serialise(node: Node): string {
  if (!(node instanceof HTMLElement)) {
    const container = document.createElement("div");
    container.append(node.cloneNode(true));
    return container.innerHTML;
  }
  const isMarked = marks.some((mark) => node.classList.contains(mark));
  if (!isMarked) return withoutEmptyClass(node.outerHTML);
  const copy = node.cloneNode(true) as HTMLElement;
  copy.classList.remove(...marks);
  for (const marked of copy.querySelectorAll("._focus")) marked.classList.remove("_focus");
  return withoutEmptyClass(copy.outerHTML);
}

/** A section that had a mark once has an empty attribute left, and would count as changed. */
function withoutEmptyClass(html: string): string {
  return html.replace(/^<section(?: [^\s=">]+(?:="[^"]*")?)*/, (tag) => tag.replace(' class=""', ""));
}
