import { arg, defineModel, method, RestError } from "../../../lib/rest/index.ts";

/** Windows also send an item's whole id, with its list before the code. */
const withoutList = (list: string, id: string): string =>
  id.startsWith(`${list}/`) ? id.slice(list.length + 1) : id;

const unknownItem = (list: string, id: string) =>
  new RestError(404, `Položka "${id}" v číselníku "${list}" neexistuje.`, "NotFoundError");

const entity = method({
  route: "GET /codesystem/:list/entity/:id",
  accepts: { list: arg.string(), id: arg.string() },
  handler: async ({ list, id }, { app }) => {
    const source = app.get("qzSources").getSourceCtlBySourceId(list);
    const code = withoutList(list, id);
    const item = source && (await source.itemsByIds([code]))[code];
    if (!item) throw unknownItem(list, id);
    return item;
  },
});

/**
 * Items by list and by the id that was asked for. What is left out counts as abolished, so a list that can't be read
 * fails the whole request.
 */
const entities = method({
  route: "GET /codesystem/entities",
  accepts: { entity: arg.texts() },
  handler: async ({ entity: asked }, { app }) => {
    const byList = new Map<string, string[]>();
    for (const whole of new Set(asked)) {
      const [list = "", ...id] = whole.split("/");
      byList.set(list, [...(byList.get(list) ?? []), id.join("/")]);
    }
    const found = await Promise.all(
      [...byList].map(async ([list, ids]) => {
        const source = app.get("qzSources").getSourceCtlBySourceId(list);
        return source ? [[list, await source.itemsByIds(ids)] as const] : [];
      }),
    );
    return Object.fromEntries(found.flat());
  },
});

/** Items of the code lists by their codes. */
export const terminology = defineModel({
  name: "terminology",
  plural: "terminology",
  methods: { entity, entities },
});
