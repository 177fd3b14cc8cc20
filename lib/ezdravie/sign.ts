import { DOMParser, type Element, onErrorStopParsing, XMLSerializer } from "@xmldom/xmldom";

const SIGNATURE_NAMESPACE = "http://www.w3.org/2000/09/xmldsig#";
const PLACE = "podpisany-prvok";

const parse = (text: string): Element => {
  const { documentElement } = new DOMParser({ onError: onErrorStopParsing }).parseFromString(
    text,
    "text/xml",
  );
  if (!documentElement) throw new Error("an XML document without content");
  return documentElement;
};

/** The gateway may leave out where its signature's names come from. */
const nameSignature = (signed: string): string =>
  signed.replace(/<Signature(\s[^>]*)?>/, (tag, attributes = "") => {
    if (attributes.includes(SIGNATURE_NAMESPACE)) return tag;
    const others = attributes.replace(/\sxmlns=(?:"[^"]*"|'[^']*')/, "");
    return `<Signature xmlns="${SIGNATURE_NAMESPACE}"${others}>`;
  });

/**
 * Has the first element of that name (prefix included) below the root signed, and gives the whole document with it.
 * What was signed stands there letter by letter as `sign` gave it: tidied, it would no longer verify.
 */
export async function signPart(
  xml: string,
  elementName: string,
  sign: (element: string) => Promise<string>,
): Promise<string> {
  const root = parse(xml);
  const element = root.getElementsByTagName(elementName)[0];
  const document = root.ownerDocument;
  if (!element || !document) throw new Error(`The document has no element "${elementName}"`);
  const serializer = new XMLSerializer();
  const answer = await sign(serializer.serializeToString(element));

  const signed = nameSignature(answer.replace(/^\ufeff?\s*<\?xml[^>]*\?>\s*/, "").trim());
  const { tagName } = parse(signed);
  if (tagName !== elementName) throw new Error(`"${tagName}" was signed in place of "${elementName}"`);
  element.parentNode?.replaceChild(document.createProcessingInstruction(PLACE, ""), element);
  return serializer.serializeToString(document).replace(new RegExp(`<\\?${PLACE}\\s*\\?>`), () => signed);
}
