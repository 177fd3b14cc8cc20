/*
 * Recommends the next check-up: with whom, the writer ("me") or the general practitioner ("O"),
 * and the earliest day.
 */
import { FieldDate, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const k = () =>
  new Section("k", "Kontrola", "odporúčanie ďalšieho termínu sledovania zdravotného stavu", [
    new FieldList("by", "", "", [
      { id: "me", label: "u mňa" },
      { id: "O", label: "obvodný/detský lekár" },
    ]),
    new FieldDate("after", "najskôr dňa").ahead().ofOneCase(),
  ]).once();
