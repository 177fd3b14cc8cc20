import { type DialogResult, openDialog } from "./dialogs.ts";

/** A question with two buttons; the body is markup, so plain values in it have to be escaped. */
export interface PromptModel {
  header?: string;
  body?: string | null;
  hasOk?: boolean;
  hasCancel?: boolean;
  cssClass?: string | null;
  focusCancel?: boolean;
  cancelText?: string;
  okText?: string;
}

export async function prompt(model: PromptModel): Promise<DialogResult> {
  const { default: component } = await import("../resources/components/prompt.vue");
  return openDialog(component, model);
}

/** An important text that has to be noticed. */
export const uiPrompt = (text: string): Promise<DialogResult> => prompt({ body: text, hasCancel: false });

/** A document or page of a plugin, in a frame that can't reach this window. */
export async function uiHtmlPopup(content: string, isHtml = true): Promise<DialogResult> {
  const { default: component } = await import("../resources/components/html-popup.vue");
  return openDialog(component, { content, isHtml }, { isLocked: false });
}
