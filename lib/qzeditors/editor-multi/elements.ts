/** Elements from clean markup. They are parsed apart from the page: nothing in them loads before they enter it. */

export function nodesOf(html: string): Node[] {
  const template = document.createElement("template");
  template.innerHTML = html;
  return [...template.content.childNodes];
}

export function elementOf(html: string): HTMLElement {
  const element = nodesOf(html).find((node) => node instanceof Element || node.nodeType === 1);
  if (!element) throw new Error(`No element in "${html}"`);
  return document.adoptNode(element) as HTMLElement;
}
