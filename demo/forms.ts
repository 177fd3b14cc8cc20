/**
 * A visit for each printed form, as a doctor writes it, for the patient whom it suits. They stand among the visits of
 * the cast, so that every form can be printed from the search line.
 */
import { addDays } from "./calendar.ts";
import { choice, type DemoSection, date, diagnosis, item, note, text } from "./records.ts";

export interface FormVisit {
  /** Pages that print it. */
  forms: readonly string[];
  /** His surname. */
  patient: string;
  sections: DemoSection[];
}

const recommendedBy = (day: Date) => ({
  recommendedBy: {
    value: "[A91001001/P91000001101] Vrbová Alena",
    props: { id: "A91001001", idPzs: "P91000001101", idClassid: "lekar" },
  },
  recommendedDate: date(day),
});

export function formVisits(today: Date): FormVisit[] {
  const before = (days: number) => addDays(today, -days);
  const prescribed = (code: string, schedule: string, qty: number, more: DemoSection["value"] = {}) => ({
    id: item("liek", code),
    schedule: text(schedule),
    qty: text(String(qty)),
    ...more,
  });

  return [
    {
      forms: ["recept", "poukaz"],
      patient: "Borievková",
      sections: [
        note("s", "Bolesti pravého kolena v noci aj v pokoji, tlak doma do 150/90."),
        diagnosis("I10", "Primárna artériová hypertenzia"),
        {
          code: "r",
          value: prescribed("12780", "1-0-0-0, tableta(y) denne perorálne, po dobu 90 dní", 1, {
            instruction: text("ráno nalačno"),
          }),
        },
        {
          code: "r",
          value: prescribed("0006", "0-2-0-0, kvapka(y) denne perorálne", 2, {
            instruction: text("s jedlom|Exp. gtt. orig. No."),
          }),
        },
        {
          code: "r",
          value: prescribed("14962", "1-0-0-0, tableta(y) denne perorálne", 3, recommendedBy(before(20))),
        },
        diagnosis("M17.1", "Iná primárna gonartróza"),
        { code: "r-p", value: prescribed("30457", "0-1-0-0, tableta(y) denne perorálne", 1) },
        {
          code: "r",
          value: prescribed("0005", "1-0-0-1, tableta(y) denne perorálne, po dobu 10 dní", 1, {
            barcode: text("ER27B0402512310000417"),
          }),
        },
        {
          code: "r-ml",
          value: {
            title: text("Ung. antirheumaticum"),
            schedule: text("2x denne na koleno, dermálne"),
            instruction: text(
              "Methyli salicylatis 10,0<br>Mentholi 2,0<br>Vaselini albi ad 100,0<br>M. f. ung.",
            ),
          },
        },
        {
          code: "pp",
          value: {
            id: item("pomocka", "A10002"),
            qty: text("3"),
            need: choice("0", "dočasná"),
            reason: text("Nestabilita pravého kolena, prevencia opuchu"),
            barcode: text("PZ27B0402512310000425"),
            ...recommendedBy(before(20)),
          },
        },
      ],
    },
  ];
}
