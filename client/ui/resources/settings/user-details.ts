/*
 * Builds the section with the user's own name, code and contacts. The user name goes into the
 * title escaped, as titles are HTML, and the password field starts empty whatever is stored.
 */
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import type { CurrentUser } from "../../reducers/current-user.ts";
import { password, text } from "./fields.ts";

export const userDetails = (user: CurrentUser): Section =>
  new Section("a_details", `Údaje o užívateľovi ${escapeHtml(user.userName)}`, "", [
    text("display", "celé meno", user.display),
    text("code", "kód zdrav. pracovníka", user.code),
    text("emailSupport", "email", user.emailSupport),
    text("telephone", "tel. číslo", user.telephone),
    password("_password", "heslo"),
  ]);
