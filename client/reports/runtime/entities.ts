/** Takes the place of the package of this name in report pages. */
export function decodeHTML(text: string): string {
  const area = document.createElement("textarea");
  // A line feed at the very start would be dropped.
  area.innerHTML = `.${text}`;
  return area.textContent.slice(1);
}
