/*
 * Offers three plain fields, right, left and cfPWV, in a section marked as findings.
 */
import { Field } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const abi = () =>
  new Section("abi", "ABI vyšetrenie", "", [
    new Field("vravo", "Vpravo:"),
    new Field("vlavo", "Vľavo:"),
    new Field("cfPWV", "cfPWV:"),
  ]).findings();
