/*
 * Builds a general proposal for health care, made of a type, a registration number and a note.
 */
import { Field, FieldHtml, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * The type is kept by its two-letter id, and "OS" takes what the other options do not name. The
 * registration number is typed in afterwards, once it has been displayed to the user, so an empty
 * one is a normal state of a new proposal.
 */
export const zNavrh = () =>
  new Section("z-navrh", "Návrh na zdravotnú starostlivosť (všeobecný)", "", [
    new FieldList("typ", "typ", "typ návrhu", [
      { id: "LI", label: "lieky" },
      { id: "ZP", label: "zdravotné pomôcky" },
      { id: "NN", label: "neodkladná ZS pre dlžníka" },
      { id: "NZ", label: "neodkladná ZS v nezmluvnej amb./odd." },
      { id: "KO", label: "liečba v NRC Kováčová" },
      { id: "KS", label: "kúpele" },
      { id: "VF", label: "výkony asistovanej reprodukcie" },
      { id: "ZM", label: "ŠZM/ZM" },
      { id: "MF", label: "mimoriadne finančne náročná liečba" },
      {
        id: "OS",
        label: "ostatné (transplantácie, psychoterapia, domáca oxygenoterapia, hyperbarická oxygenoterapia)",
      },
    ]),
    new Field("id", "evid. číslo ZP", "dopíšte sem evidenčné číslo návrhu, ktoré Vám zobrazí ZP").ofPatient(),
    new FieldHtml("c", "poznámka:"),
  ]);
