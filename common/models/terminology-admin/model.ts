/*
 * Lets an admin account rebuild one source by its id and answers with that id once the rebuild is
 * done.
 */
import { arg, badRequest, defineModel, method } from "../../../lib/rest/index.ts";

const build = method({
  route: "POST /index/build",
  access: "account:admin",
  accepts: { sourceId: arg.string() },
  handler: async ({ sourceId }, { app }) => {
    const source = app.get("qzSources").getSourceCtlBySourceId(sourceId);
    // An unknown id fails as a bad request, before anything is rebuilt.
    if (!source) throw badRequest(`there is no source "${sourceId}"`);
    await source.rebuild();
    return { sourceId };
  },
});

export const terminologyAdmin = defineModel({
  name: "terminologyAdmin",
  plural: "terminologyadmin",
  methods: { build },
});
