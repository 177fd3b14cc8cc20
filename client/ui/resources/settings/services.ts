/*
 * Builds one section for each outside service, with its switch, user name and an empty password
 * field.
 */
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import type { IdentityInfo } from "../../reducers/current-user.ts";
import { password, text, yesNo } from "./fields.ts";

/**
 * The keys serve twice: they find the stored login in config and end the section code, so "vszp"
 * of identity "I" gives "Ivszp".
 */
const titles = {
  vszp: "VšZP nastavenia",
  blo: "Dôvera BLO nastavenia",
  union: "Union nastavenia",
  udzs: "UDZS nastavenia",
  alphalab: "AlphaLAB nastavenia",
  synlab: "Synlab nastavenia",
};

/** The doctor's logins to outside services. */
export const services = (identity: string, config: NonNullable<IdentityInfo["config"]>): Section[] =>
  Object.entries(titles).map(([service, title]) => {
    const stored = (config[service] ?? {}) as { enable?: unknown; username?: unknown };
    return new Section(identity + service, title, "", [
      yesNo("enable", "používať", stored.enable, 0),
      text("username", "Užívateľ", stored.username),
      password("password", "Heslo"),
    ]);
  });
