import { installation } from "../shared/installation.ts";

/** What differs between the operating systems. */
export const Platform = {
  /** The tray's picture, relative to the application's folder. */
  getIcon(base: string): { tray: string } {
    const endings: { [platform: string]: string } = { win32: ".ico", darwin: "-osx-trayHighlight.png" };
    return { tray: `res/${base}${endings[process.platform] ?? "-32.png"}` };
  },

  /** The address of a named download on the maker's site. */
  getDownloadLink(name: string): string {
    const codes: { [platform: string]: string } = { win32: "w", darwin: "m" };
    return `${installation.downloadUrl}/${codes[process.platform] ?? "l"}/${name}`;
  },
};
