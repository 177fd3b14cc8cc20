import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { DOMParser, onErrorStopParsing, XMLSerializer } from "@xmldom/xmldom";
import { SignedXml } from "xml-crypto";
import { signatureKeyFile } from "../ezdravie/reader.ts";
import { type Inspection, Refusal } from "./soap-server.ts";

/** What checks the signatures of the doctors' cards; nothing where no e-health gateway runs that could sign. */
export function signatureKey(root: string): string | undefined {
  const file = join(root, "demo-services/ezdravie", signatureKeyFile);
  return existsSync(file) ? readFileSync(file, "utf8") : undefined;
}

/** Whether the first element of that name, taken out of its document and read alone, is as a doctor signed it. */
export function isSigned(document: string, name: string, key: string): boolean {
  const { documentElement } = new DOMParser({ onError: onErrorStopParsing }).parseFromString(
    document,
    "text/xml",
  );
  const [element] = documentElement?.getElementsByTagNameNS("*", name) ?? [];
  const [signature] =
    element?.getElementsByTagNameNS("http://www.w3.org/2000/09/xmldsig#", "Signature") ?? [];
  if (!element || !signature) return false;
  const serializer = new XMLSerializer();
  const check = new SignedXml({ publicCert: key });
  check.loadSignature(serializer.serializeToString(signature));
  // A signature may be about another element than the one around it.
  if (!check.getReferences().every(({ uri }) => uri === "")) return false;
  try {
    return check.checkSignature(serializer.serializeToString(element));
  } catch {
    return false;
  }
}

/** What a doctor has to sign in a request. */
const signedParts: { [operation: string]: string } = {
  UlozPreskripcnyZaznam: "PreskripcnyZaznam",
  StornujPreskripcnyZaznam: "UdajeStornoPZS",
};

export const wantSignatures =
  (root: string): Inspection =>
  (operation, request) => {
    const part = signedParts[operation];
    const key = part && signatureKey(root);
    if (key && !isSigned(request, part, key)) throw new Refusal(`${part} nemá platný podpis lekára.`);
  };
