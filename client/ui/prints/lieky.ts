/** What the insurers know of a patient's drugs. */
import { FieldDate } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { billto2ZP } from "../../../shared/clever-utils.ts";
import { localIso } from "../../../shared/time-helper.ts";
import { askByOptions, askPlugins } from "./ask-plugins.ts";
import { isBloEnabled, isUnionEnabled, isVszpEnabled } from "./availability.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { optionsForm } from "./options-form.ts";
import type { SavedSettings } from "./saved-settings.ts";

function cardData({ _data: { p, s } = {} }: PrintSearchItem, settings: SavedSettings) {
  // The names "term" and "epoch" must match the field and the section of the setup form below.
  const since = settings.date("term", "epoch");
  // A day such as 2026-03-12 is cut to "2026-03" and becomes "202603", so the day itself does not
  // matter. An empty field gives an empty filter.
  const filter = since ? { Obdobie: localIso(since).slice(0, 7).replace("-", "") } : {};
  return { patient: p, session: s, filter };
}

export const liekovaKarta: PrintDefinition = {
  title: "Lieková karta, Prehľad interakcií (služby ZP - VšZP, Dôvera)",
  // The patient's insurer and the user's access must fit together: "24" goes with isBloEnabled,
  // "25" with isVszpEnabled. Any other pair disables the card.
  isDisabled: ({ u, p }) => {
    const insurer = billto2ZP(p?.billTo);
    const isOffered =
      (insurer === "24" && isBloEnabled(u?.identity)) || (insurer === "25" && isVszpEnabled(u?.identity));
    return !isOffered;
  },
  setup: {
    // A function, so each call makes a new section and a new date field.
    editorDef: () =>
      optionsForm("Obdobie", [new Section("epoch", "Obdobie od mesiaca", "", [new FieldDate("term")])]),
    storageKey: true,
  },
  forceSetup: true,
  enableProfile: true,
  executeReport: askByOptions("UI_GET_MED_CARD_INTERACTION", cardData),
};

export const predpisaneLieky: PrintDefinition = {
  title: "eZdravie - Zoznam predpísaných liekov",
  // A missing birth number is answered with a reason, an unsuitable insurer with a bare true. The
  // pairs differ from those of the card: "27" is offered here, "25" is not.
  isDisabled: ({ u, p }) => {
    if (!p?.rc) return "pacient nie je znamy";
    const insurer = billto2ZP(p.billTo);
    const isOffered =
      (insurer === "24" && isBloEnabled(u?.identity)) || (insurer === "27" && isUnionEnabled(u?.identity));
    return !isOffered;
  },
  // Asks at once, without a form, so the patient is all that is sent.
  executeReport: ({ _data }) => askPlugins("UI_LIEKY_LIST", { patient: _data?.p }),
};
