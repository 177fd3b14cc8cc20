import type { Component } from "vue";
import { type DialogController, type DialogResult, openDialog } from "./dialogs.ts";
import { onDemand } from "./on-demand.ts";

export interface FormField {
  label: string;
  value: unknown;
}

/** A small form under the question. */
export interface PromptForm {
  /** One of the stock forms for a field named `value`, or a component that gets `fields`. */
  view: "simple-text-form" | "simple-date-form" | Component;
  fields: { [name: string]: FormField };
}

/** What a prompt with a form ends with: the fields' values by name. */
export interface PromptOutput {
  data: { [name: string]: unknown };
}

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
  form?: PromptForm | false;
  /** False: a click outside cancels it. */
  isLocked?: boolean;
  /** In place of closing: it ends the dialog itself. */
  callbackOk?: (event: Event, controller: DialogController) => void;
}

const question = onDemand(() => import("../resources/components/prompt.vue"));
const notice = onDemand(() => import("../resources/summary/chip-dialog/chip-dialog-default.vue"));
const popup = onDemand(() => import("../resources/components/html-popup.vue"));

export async function prompt(model: PromptModel): Promise<DialogResult<PromptOutput | null>> {
  return openDialog(await question(), model, { isLocked: model.isLocked !== false });
}

/** An important text that has to be noticed. */
export async function uiPrompt(text: string): Promise<DialogResult> {
  // What it tells of goes on all the same.
  return openDialog(await notice(), { body: text, hasCancel: false, actions: [{ title: "Potvrdiť" }] });
}

/** A document or page of a plugin, in a frame that can't reach this window. */
export async function uiHtmlPopup(content: string, isHtml = true): Promise<DialogResult> {
  return openDialog(await popup(), { content, isHtml }, { isLocked: false });
}
