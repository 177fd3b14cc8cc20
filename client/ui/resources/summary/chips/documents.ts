/*
 * Turns the folder data of the first item into a chip with file count and last date, and a menu
 * that runs hotkey actions by name. Without that data buildChip returns undefined, which drops the
 * chip.
 */
import { addMonths } from "../../../../../shared/date-math.ts";
import type { FolderInfo } from "../../../../../shared/types/desktop.ts";
import { hotkeys } from "../../hotkeys/hotkeys.ts";
import { SummaryChip } from "../summary-chip.ts";
import type { Chip, ChipAction } from "../types.ts";
import { dateText } from "../utils.ts";

/**
 * Gives back a function, so the action runs when the entry is chosen and not while the menu is
 * built.
 */
const run = (id: string) => () => hotkeys.executeAction(id);

/** The files in the patient's folder on this workstation. */
export class ChipDocuments extends SummaryChip {
  override buildChip(chip: Chip): Chip | undefined {
    const data: Partial<FolderInfo> | undefined = chip.items[0]?.data;
    if (!data) return undefined;
    super.buildChip(chip);
    chip.title = "Súbory pacienta";
    chip.label = data.count ? String(data.count) : "bez";
    if (data.lastFile) {
      chip.label += `/${dateText(data.lastFile)}`;
      // A last file of 10 March keeps severity 2 until 10 May; after that the chip's severity is
      // left alone.
      if (addMonths(data.lastFile, 2) > new Date()) chip.severity = 2;
    }
    return chip;
  }

  override buildChipActions(...args: Parameters<SummaryChip["buildChipActions"]>): readonly ChipAction[] {
    return [
      ...super.buildChipActions(...args),
      { label: "Otvor súbory", callback: run("documentOpenFolder"), default: true },
      { label: "Cesta k súborom do schránky", callback: run("documentCopyPath") },
      { label: "Cesta k súboru do schránky + dátum", callback: run("documentCopyUniquePath") },
    ];
  }
}
