/** The section catalogue as the rendering worker has it: the same source, without page, editor and user. */
export * from "../../../../lib/qzeditors/olva-setup/index.ts";
