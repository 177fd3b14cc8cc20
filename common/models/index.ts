// Every model of the data server, one line each.
export { accessToken } from "./access-token/model.ts";
export { account } from "./account/model.ts";
export { appointment } from "./appointment/model.ts";
export { attachment } from "./attachment/model.ts";
export { custom } from "./custom/model.ts";
export { deleteLog } from "./delete-log/model.ts";
export { doklad } from "./doklad/model.ts";
export { hello } from "./hello/model.ts";
export { hr } from "./hr/model.ts";
export { hrReporting } from "./hr-reporting/model.ts";
export { patient } from "./patient/model.ts";
export { patientInfo } from "./patient-info/model.ts";
export { role } from "./role/model.ts";
export { roleMapping } from "./role-mapping/model.ts";
export { sequence } from "./sequence/model.ts";
export { stack } from "./stack/model.ts";
export { template } from "./template/model.ts";
