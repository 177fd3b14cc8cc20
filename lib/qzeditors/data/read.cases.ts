/** Cases that run in a page and without one; `page` is what a page makes of the attribute's text. */
export const ATTRIBUTE_CASES: { text: string; page: unknown }[] = [
  { text: "true", page: true },
  { text: "null", page: null },
  { text: "0", page: 0 },
  { text: "-3.25", page: -3.25 },
  { text: "007", page: "007" },
  { text: "3.50", page: "3.50" },
  { text: "1e3", page: "1e3" },
  { text: "Infinity", page: "Infinity" },
  { text: "12345678901234567890", page: "12345678901234567890" },
  { text: '{"a":[1]}', page: { a: [1] } },
  { text: "[1,2]", page: [1, 2] },
  { text: "{zle}", page: "{zle}" },
  { text: "[Z00] text", page: "[Z00] text" },
  { text: "", page: "" },
];

/**
 * The sections carry the ids 2, 1 and 3, so the expected order 0, 1, 2 can come from their
 * position alone. The first section holds most of the edge cases: data-id "012" must stay text
 * even in a page, "parts_noon" must keep its underscore, data-ignore-visited and the field with
 * the class "hidden" must vanish, and data-error must also put "id" into the errors of section 2.
 * Entities and line breaks are expected back as markup, since a value is the inner HTML. The last
 * section checks that a field is found inside a table.
 */
export const RECORD_HTML =
  '<section data-x-id="2" data-type="r" data-obj-id="x1" class="can-collapse"><aside></aside>' +
  '<label class="section-label">Recept:</label>&#8203<label data-for="id">Liek</label>' +
  '<div class="FieldSearch" data-name="id" data-id="012" data-id-classid="liek" data-prop-lab-test-id="1"' +
  ' data-prop-parts_noon="2" data-error="chýba dávka" data-ignore-visited="true">A &amp; B&nbsp;&lt;</div>' +
  '<div class="Field hidden" data-name="skryte">x</div></section>' +
  '<section data-x-id="1" data-type="t"><div class="FieldHtml" data-name="t">a<br><b>b</b><br></div></section>' +
  '<section data-x-id="3" data-type="r"><table><tbody><tr><td><div data-name="id">v tabuľke</div></td></tr></tbody></table></section>';

/** `id` types a section id or a property as this side does. */
export const recordContent = (id: (text: string) => unknown) => ({
  _: { errors: { 2: ["id"] } },
  r: [
    {
      id: id("2"),
      order: 0,
      props: { type: "r", objId: "x1" },
      value: {
        id: {
          value: "A &amp; B&nbsp;&lt;",
          props: {
            id: "012",
            idClassid: "liek",
            propLabTestId: id("1"),
            propParts_noon: id("2"),
            error: "chýba dávka",
          },
        },
      },
    },
    { id: id("3"), order: 2, props: { type: "r" }, value: { id: { value: "v tabuľke", props: {} } } },
  ],
  t: [
    { id: id("1"), order: 1, props: { type: "t" }, value: { t: { value: "a<br><b>b</b><br>", props: {} } } },
  ],
});
