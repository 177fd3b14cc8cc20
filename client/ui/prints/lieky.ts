/** What the insurers know of a patient's drugs. */
import { isBloEnabled, isUnionEnabled, isVszpEnabled } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";

export const liekovaKarta: PrintDefinition = {
  title: "Lieková karta, Prehľad interakcií (služby ZP - VšZP, Dôvera)",
  isDisabled: ({ u, p }) => {
    const insurer = String(p?.billTo);
    const isOffered =
      (insurer === "24" && isBloEnabled(u?.identity)) || (insurer === "25" && isVszpEnabled(u?.identity));
    return !isOffered;
  },
};

export const predpisaneLieky: PrintDefinition = {
  title: "eZdravie - Zoznam predpísaných liekov",
  isDisabled: ({ u, p }) => {
    if (!p?.rc) return "pacient nie je znamy";
    const insurer = String(p.billTo);
    const isOffered =
      (insurer === "24" && isBloEnabled(u?.identity)) || (insurer === "27" && isUnionEnabled(u?.identity));
    return !isOffered;
  },
};
