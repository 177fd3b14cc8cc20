/**
 * A place in markup that finds its way into a copy of it, parsed anew: there, neighbouring texts have become one
 * and empty ones are gone.
 */
export interface MarkupPlace {
  /** From the root down: which child, neighbouring texts counted as one. */
  path: number[];
  /** Letters of a text, or children of an element. */
  offset: number;
}

/** The children of an element as a fresh copy would have them. */
function childrenOf(parent: Node): Node[][] {
  const groups: Node[][] = [];
  for (const child of parent.childNodes) {
    if (child.nodeType !== Node.TEXT_NODE) groups.push([child]);
    else if ((child as Text).length) {
      const last = groups.at(-1);
      if (last?.[0]?.nodeType === Node.TEXT_NODE) last.push(child);
      else groups.push([child]);
    }
  }
  return groups;
}

const lengthOf = (texts: Node[]) => texts.reduce((sum, text) => sum + (text as Text).length, 0);

export function placeIn(root: Node, container: Node, offset: number): MarkupPlace | undefined {
  let node = container;
  let within = offset;
  if (node.nodeType === Node.TEXT_NODE && !(node as Text).length && node.parentNode) {
    within = [...node.parentNode.childNodes].indexOf(node as ChildNode);
    node = node.parentNode;
  }
  if (node.nodeType !== Node.TEXT_NODE) {
    const before = new Set([...node.childNodes].slice(0, within));
    const groups = childrenOf(node);
    within = groups.filter((group) => before.has(group[0] as ChildNode)).length;
    const split = groups[within - 1];
    if (split && split.length > 1 && !before.has(split.at(-1) as ChildNode)) {
      // Between two texts that are one in a copy.
      node = split.find((text) => !before.has(text as ChildNode))!;
      within = 0;
    }
  }
  const path: number[] = [];
  while (node !== root) {
    const parent: Node | null = node.parentNode;
    if (!parent) return undefined;
    const groups = childrenOf(parent);
    const at = groups.findIndex((group) => group.includes(node));
    const group = groups[at] ?? [];
    if (node.nodeType === Node.TEXT_NODE) within += lengthOf(group.slice(0, group.indexOf(node)));
    path.unshift(at);
    node = parent;
  }
  return { path, offset: within };
}

export function findPlace(root: Node, { path, offset }: MarkupPlace): [Node, number] | undefined {
  let group: Node[] = [root];
  for (const at of path) {
    const next: Node[] | undefined = group[0] && childrenOf(group[0])[at];
    if (!next) return undefined;
    group = next;
  }
  const [first] = group;
  if (!first) return undefined;
  if (first.nodeType !== Node.TEXT_NODE) {
    const next = childrenOf(first)[offset]?.[0];
    return [first, next ? [...first.childNodes].indexOf(next as ChildNode) : first.childNodes.length];
  }
  let left = offset;
  for (const text of group) {
    if (left <= (text as Text).length) return [text, left];
    left -= (text as Text).length;
  }
  return undefined;
}
