/** The package brings no types; this is what the invoice uses of it. */
declare module "pdfmake/build/pdfmake" {
  const pdfMake: {
    addVirtualFileSystem(files: { [name: string]: string }): void;
    createPdf(definition: object): { getBuffer(): Promise<Uint8Array<ArrayBuffer>> };
  };
  export default pdfMake;
}
declare module "pdfmake/build/vfs_fonts" {
  const files: { [name: string]: string };
  export default files;
}
