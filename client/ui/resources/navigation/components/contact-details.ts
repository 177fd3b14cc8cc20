/** Before a debt's payment is registered: the insurer gets the patient's telephone and address as they are now. */
import { Field, FieldLabel } from "../../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../../lib/qzeditors/sections/index.ts";
import { htmlToText } from "../../../../../shared/html-text.ts";
import type { DekurzJSON } from "../../../../../shared/types/record.ts";
import type { SendAnswer } from "../../../commands/message-actions.ts";
import { type SectionsActionFn, SectionsEditor } from "../../../commands/sections-editor.ts";
import { hotkeyMap } from "../../../configs/hotkey-map.ts";
import { Store } from "../../../features/store-adaptor.ts";
import { prompt } from "../../../libs/prompt.ts";
import type { MessageAction } from "../../../reducers/messages.ts";
import { sagaPatientContact } from "../../../reducers/patient-actions.ts";

/**
 * Both are plain, trimmed text. An empty string stands for a field left blank, which contactErrors
 * accepts and updateCard leaves out.
 */
interface Contact {
  mobile: string;
  email: string;
}

/**
 * A function, so that each form gets new Section and Field objects. The names "contact_details",
 * "mobile" and "email" are the keys that contactIn looks up, so they must change together.
 */
const sections = (): Section[] => [
  new Section("section_label", "", "", [
    new FieldLabel(
      "label",
      "<b>Úkonom potvrdenia platby potvrdzujete PREVZIATIE sumy od pacienta</b><br><span style='font-weight:normal'>Pacient si musí skontrolovať kontaktné údaje na vytlačenom dokumente a pokiaľ zistí rozdiely, tak ich odošlite prostredníctvom tohto formulára.</span>",
    ).heading(),
  ]),
  new Section("contact_details", "Kontaktné údaje", "", [
    new Field("mobile", "mobilné číslo"),
    new Field("email", "email"),
  ]),
];

function contactIn(output: DekurzJSON): Contact {
  const value = output["contact_details"]?.[0]?.value;
  // Field values are turned from HTML into text first: the pattern for the mobile number is
  // anchored at both ends and would refuse markup or a blank around the digits.
  const textOf = (name: string) => htmlToText(value?.[name]?.value).trim();
  return { mobile: textOf("mobile"), email: textOf("email") };
}

/** What is wrong with the given ones; both may be missing. */
export function contactErrors({ mobile, email }: Contact): string[] {
  // "0900111222" and "421900111222" pass, being 09 or 4219 with eight digits after it;
  // "+421900111222" and "0900 111 222" don't.
  return [
    ...(mobile && !/^(09|4219)\d{8}$/.test(mobile) ? ["Mobilné číslo nie je v správnom formáte"] : []),
    ...(email && !/\w+([-+.]\w+)*@\w+([-.]\w+)*\.\w+/.test(email) ? ["Email nie je v správnom formáte"] : []),
  ];
}

/** Writes them into the card of the patient whom the message is about, who may no longer be the open one. */
const updateCard = (patientId: string, { mobile, email }: Contact): void => {
  // Spreading an empty string adds no key, so a blank field leaves the card's value alone: mobile
  // "0900111222" with an empty email gives just { telephone: "0900111222" }.
  const data = { ...(mobile && { telephone: mobile }), ...(email && { email }) };
  Store.instance.dispatch(sagaPatientContact({ patientId, data }));
};

export async function askContactDetails({ code, payload }: MessageAction, send: SendAnswer): Promise<void> {
  /** Ends the form with the answer in the place of the form's name. What could not be sent stays as typed. */
  const sendAs =
    (msg: string): SectionsActionFn =>
    (resolve, _reject, output) => {
      // The payload is copied, so the message itself keeps the form's name in `_input` and its
      // action can ask again.
      if (send({ code: msg, payload: { ...payload, _input: output } })) resolve();
    };
  const updateAndPay: SectionsActionFn = async (resolve, reject, output) => {
    // With errors neither resolve nor reject is called, so the form stays open behind the prompt
    // for correction.
    const errors = contactErrors(contactIn(output));
    if (errors.length === 0) sendAs("UI_PAYMENT_REGISTER_CONTACT_ACTUALIZATION")(resolve, reject, output);
    else await prompt({ body: errors.map((error) => `<p>${error}</p>`).join(""), hasCancel: false });
  };
  const patient = payload?.["patient"] as { id?: string } | undefined;
  await SectionsEditor.open({
    sections: sections(),
    disableInsertSection: true,
    disableRemoveSection: true,
    disableMoveSection: true,
    hasOk: false,
    hasCancel: false,
    actions: [
      {
        label: "Aktualizovať a uhradiť",
        icon: "done_all",
        action: updateAndPay,
        keyShortcut: hotkeyMap.dialogSubmit,
        isDefault: true,
      },
      { label: "Uhradiť", icon: "done", action: sendAs(code) },
      {
        label: "Aktualizovať v karte pacienta",
        icon: "save",
        // Settles nothing, so the form stays open and the payment can still be confirmed or
        // cancelled afterwards.
        action: (_resolve, _reject, output) => updateCard(patient?.id ?? "", contactIn(output)),
      },
      { label: "Stornovať", icon: "clear", action: sendAs("UI_PAYMENT_CANCEL") },
    ],
  });
  SectionsEditor.leave();
}
