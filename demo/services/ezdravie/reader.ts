/** The reader with the doctor's and the patient's card. What lies in it stays there over a restart. */
import { generateKeyPairSync } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { SignedXml } from "xml-crypto";

/** A call that failed on its way: gRPC knows only its status. */
export class CallFailure extends Error {
  readonly status: number;
  constructor(status: number, text: string) {
    super(text);
    this.status = status;
  }
}

const noCard = () => new CallFailure(1, "V čítačke nie je karta");

/** Where others find by what to check the signatures. */
export const signatureKeyFile = "podpis.pem";

export class Reader {
  readonly #folder: string;
  readonly #key: string;

  /** `first`: whose card lies in a new reader. */
  constructor(folder: string, first: string) {
    this.#folder = folder;
    const secret = join(folder, "tajny.pem");
    if (!existsSync(secret)) {
      const { privateKey, publicKey } = generateKeyPairSync("rsa", {
        modulusLength: 2048,
        privateKeyEncoding: { type: "pkcs8", format: "pem" },
        publicKeyEncoding: { type: "spki", format: "pem" },
      });
      writeFileSync(secret, privateKey, { mode: 0o600 });
      writeFileSync(join(folder, signatureKeyFile), publicKey);
      this.insert("lekar", first);
    }
    this.#key = readFileSync(secret, "utf8");
  }

  /** A file for each slot, so that a card can be pulled and changed by hand. */
  #slot(owner: "lekar" | "pacient"): string {
    return join(this.#folder, `karta-${owner}.txt`);
  }

  insert(owner: "lekar" | "pacient", id: string): void {
    writeFileSync(this.#slot(owner), id);
  }

  /** The national id of the card's owner; fails when there is no card. */
  card(owner: "lekar" | "pacient"): string {
    const slot = this.#slot(owner);
    const id = existsSync(slot) ? readFileSync(slot, "utf8").trim() : "";
    if (!id) throw noCard();
    return id;
  }

  /** The document with the signature of the doctor's card in it. */
  sign(xml: string): string {
    this.card("lekar");
    const signature = new SignedXml({
      privateKey: this.#key,
      signatureAlgorithm: "http://www.w3.org/2001/04/xmldsig-more#rsa-sha256",
      canonicalizationAlgorithm: "http://www.w3.org/2001/10/xml-exc-c14n#",
    });
    signature.addReference({
      xpath: "/*",
      isEmptyUri: true,
      digestAlgorithm: "http://www.w3.org/2001/04/xmlenc#sha256",
      transforms: [
        "http://www.w3.org/2000/09/xmldsig#enveloped-signature",
        "http://www.w3.org/2001/10/xml-exc-c14n#",
      ],
    });
    signature.computeSignature(xml);
    // Where the signature's names come from is left to the reader.
    const signed = signature.getSignedXml().replace(/(<Signature) xmlns="[^"]*"/, "$1");
    return `<?xml version="1.0" encoding="utf-8"?>\n${signed}`;
  }
}
