/** The record editor at work, beside the record content that it gives. Not part of the built interface. */
import "../styles/theme.css";
import "../../../lib/qzeditors/styles/dropdown.css";
import "../../../lib/qzeditors/styles/editor.css";
import "./editor.css";
import { codeLists, openEditor } from "./editor-host.ts";

const app = document.createElement("main");
app.className = "dev-editor";
const record = document.createElement("div");
record.className = "record";
const side = document.createElement("aside");
const search = document.createElement("div");
const output = document.createElement("pre");
side.append(search, output);
app.append(record, side);
document.body.append(app);

const page = openEditor(record);
// The record element scrolls, not the window, and the editor has to be told so.
page.editor.setScrollContainer(record);
Object.assign(window, { page });

/** Stands in for the search bar. */
function showSearch(): void {
  // Only the newest request is shown; the older ones stay in the list but are out of reach here.
  const request = page.searches.at(-1);
  search.replaceChildren();
  if (!request) return;
  const input = document.createElement("input");
  input.value = request.query;
  const list = document.createElement("ol");
  const show = (): void => {
    const words = input.value.replace(/@\S+/g, "").trim().toLowerCase();
    // Unlike `answer` in editor-host.ts, this compares accents as they are typed.
    const found = codeLists.filter(
      ({ classId, displayCode1, displayName }) =>
        request.field.acceptResultTypes.includes(classId ?? "") &&
        `${displayCode1} ${displayName}`.toLowerCase().includes(words),
    );
    list.replaceChildren(
      ...found.map((item) => {
        const row = document.createElement("li");
        row.textContent = `[${item.displayCode1}] ${item.displayName}`;
        row.onclick = () => choose(item);
        return row;
      }),
    );
  };
  // The request is the one this list was drawn for, so the choice reaches the right field even if
  // another search has opened since.
  const choose = (item: (typeof codeLists)[number]): void => {
    search.replaceChildren();
    request.field.searchSelect(item);
  };
  input.oninput = show;
  input.onkeydown = (event) => {
    // Enter takes the first row through its click handler, and does nothing when the list is
    // empty.
    if (event.key === "Enter") list.querySelector("li")?.click();
    if (event.key === "Escape") {
      search.replaceChildren();
      page.editor.focus();
    }
  };
  search.append(input, list);
  show();
  // The input can take the focus only now that it is in the document.
  input.focus();
}

// The timer lets the event finish first. By then the host's own listener has put the request into
// `page.searches`, where `showSearch` looks for it.
record.addEventListener("multi-editor:open-field-search-editor", () => setTimeout(showSearch));
const showContent = (): void => {
  output.textContent = JSON.stringify(page.editor.toJSON(), null, 1);
};
// Changes made by a script fire no "input" event, so keys and clicks refresh the output as well.
for (const name of ["input", "keyup", "click"]) record.addEventListener(name, showContent);
page.editor.focus();
