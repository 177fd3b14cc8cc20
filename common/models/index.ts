// Every model of the data server, one line each.
export { accessToken } from "./access-token/model.ts";
export { account } from "./account/model.ts";
export { deleteLog } from "./delete-log/model.ts";
export { hello } from "./hello/model.ts";
export { role } from "./role/model.ts";
export { roleMapping } from "./role-mapping/model.ts";
export { sequence } from "./sequence/model.ts";
