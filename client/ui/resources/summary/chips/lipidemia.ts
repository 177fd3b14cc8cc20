import { ChipHypertenzia } from "./hypertenzia.ts";

/** Checks of patients with high blood fats. */
export class ChipLipidemia extends ChipHypertenzia {}
