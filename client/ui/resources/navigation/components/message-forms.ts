/** What some actions of messages ask for before they go to the plugin that offered them, by the name of `_input`. */
import { Field } from "../../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../../lib/qzeditors/sections/index.ts";
import { htmlToText } from "../../../../../shared/html-text.ts";
import type { SendAnswer } from "../../../commands/message-actions.ts";
import { SectionsEditor, type SectionsOptions } from "../../../commands/sections-editor.ts";
import type { MessageAction } from "../../../reducers/messages.ts";
import { askContactDetails } from "./contact-details.ts";

const isFixed: SectionsOptions = {
  disableInsertSection: true,
  disableRemoveSection: true,
  disableMoveSection: true,
};

/** The insurer has sent a code by SMS, which opens the patient's health card. */
async function askSmsCode({ code: msg, payload }: MessageAction, send: SendAnswer): Promise<void> {
  const section = new Section("s_smscode", "Zadajte SMS kod pre ziskanie", "", [new Field("smscode")]);
  const { wasCancelled, output } = await SectionsEditor.open({ ...isFixed, sections: [section] });
  const code = output?.["s_smscode"]?.[0]?.value["smscode"];
  if (!wasCancelled && output && code) {
    code.value = htmlToText(code.value).trim();
    // In a copy: chosen again, the action asks again.
    send({ code: msg, payload: { ...payload, _input: output } });
  }
  SectionsEditor.leave();
}

export const messageForms: {
  readonly [input: string]: (action: MessageAction, send: SendAnswer) => Promise<void>;
} = {
  sms_code: askSmsCode,
  contact_details: askContactDetails,
};
