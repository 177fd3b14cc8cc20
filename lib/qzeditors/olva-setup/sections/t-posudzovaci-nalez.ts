import { Field, FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

const INTERNAL = [
  "Lekár vyplní len tie časti, ktoré sa týkajú zdravotného postihnutia fyzickej osoby, nevypisuje sa fyziologický nález",
  "– pri kardiologických ochoreniach funkčné štádium NYHA,",
  "– pri cievnych ochoreniach končatín funkčné štádium podľa Fontainea,",
  "– pri hypertenzii stupeň podľa WHO,",
  "– pri pľúcnych ochoreniach funkčné pľúcne vyšetrenie (spirometria),",
  "– pri zažívacích ochoreniach (sonografia, gastrofibroskopia, kolonoskopia a ďalšie),",
  "– pri reumatických ochoreniach séropozitivita, funkčné štádium,",
  "– pri diabete dokumentovať komplikácie (angiopatia, neuropatia, diabetická noha),",
  "– pri zmyslových ochoreniach korigovateľnosť, visus, perimeter, slovná alebo objektívna  audiometria,",
  "– pri psychiatrických ochoreniach priložiť odborný nález,",
  "– pri mentálnej retardácii psychologický nález s vyšetrením IQ,",
  "– pri urologických ochoreniach priložiť odborný nález,",
  "– pri gynekologických ochoreniach priložiť odborný nález,",
  "– pri onkologických ochoreniach priložiť odborný nález s onkomarkermi, TNM klasifikácia,",
  "– pri fenylketonúrii a podobných raritných ochoreniach priložiť odborný nález.",
].join("<br />");

const MOVEMENT = [
  "a) popísať hybnosť v postihnutej časti s funkčným vyjadrením (goniometria v porovnaní s druhou stranou),",
  "b) priložiť ortopedický, neurologický, fyziatricko-rehabilitačný nález (FBLR nález), röntgenologický nález (RTg nález), elektromyografické vyšetrenie (EMG), elektroencefalografické vyšetrenie ( EEG), výsledok počítačovej tomografie (CT), nukleárnej magnetickej rezonancie (NMR), denzitometrické vyšetrenie, ak nie sú uvedené v priloženom odbornom náleze",
].join("<br />");

export const tPosudzovaciNalez = () =>
  new Section(
    "t-posudzovaci-nalez",
    "Lekársky nález za účelom kompenzácie, parkovacieho preukazu, sociálnej odkázanosti",
    "",
    [
      new FieldHtml("anamneza_osobna", "Anamnéza"),
      new FieldHtml("anamneza_subjektivna", "Subjektívne obtiaže"),
      new Field("habitus", "Habitus"),
      new Field("orientacia", "Orientácia"),
      new Field("poloha", "Poloha"),
      new Field("postoj", "Postoj"),
      new Field("chodza", "Chôdza"),
      new Field("poruchy", "Poruchy inkontinencie"),
      new FieldHtml(
        "nalez_a",
        "Interné ochorenia",
        "Uviesť fyzikálny nález a doplniť výsledky odborných vyšetrení, ak nie sú uvedené v priloženom náleze",
      ).info(INTERNAL),
      new FieldHtml(
        "nalez_b",
        "Oortopedické, neurologické ochorenia a poúrazové stavy",
        "Lekár vyplní len tie časti, ktoré sa týkajú zdravotného postihnutia",
      ).info(MOVEMENT),
      new FieldHtml("zaver", "Diagnostický záver"),
    ],
  );
