/** A form in parts, for tests: two blanks and, when somebody paid himself, a third one on other paper. */
import { defineForm, html, problem, separator } from "./index.ts";

defineForm({
  page: [105, 148],
  margin: 0,
  needs: [["r", "r-ml"], "dekurz neobsahuje žiadny recept"],
  copies: true,
  ownAutoprint: true,
  sheets({ data: { p } }, rec) {
    const [first, ...others] = rec.all("r");
    if (!first?.id("id"))
      return [html`<p>?</p>`, problem("R: neplatný kód lieku"), problem("R: neplatný kód lieku")];
    return [
      html`<p>${p.lastName}: ${first.markup("id")}</p><p>${first.text("instruction")}</p>`,
      ...others.flatMap((r) => [separator("Vložte ďalší recept"), html`<p>${r.markup("id")}</p>`]),
    ];
  },
});
