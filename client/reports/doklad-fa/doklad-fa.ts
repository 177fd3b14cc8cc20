/** The invoice that a record holds, as a PDF. No other page may import its maker: with the typeface it is large. */
import pdfMake from "pdfmake/build/pdfmake";
import typeface from "pdfmake/build/vfs_fonts";
import { uiCloseWindow, uiPrintPdf } from "../runtime/main-window.ts";
import { openPage } from "../runtime/page.ts";
import { toInvoice } from "./invoice-data.ts";
import { toPaper } from "./invoice-paper.ts";

async function printInvoice(): Promise<void> {
  const { data, printerProfile } = openPage<object>({ flow: true });
  pdfMake.addVirtualFileSystem(typeface);
  const pdf = await pdfMake.createPdf(toPaper(toInvoice(data.s, data.u.identity.pzs))).getBuffer();
  const printer = printerProfile ? printerProfile.printerId : undefined;
  // A browser shows the PDF in this window; the host has printed it.
  uiPrintPdf(new Uint8Array(pdf), printer ? { deviceName: printer } : {}, uiCloseWindow);
}

void printInvoice();
