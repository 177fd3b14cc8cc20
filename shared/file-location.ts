/** Where a file lies: "hx://" and its name on the data server, or "local://" and a key of the local storage. */
export function parseFileLocation(location: string): { protocol: string; pathname: string } {
  const at = location.indexOf("://");
  return at < 0
    ? { protocol: "", pathname: location }
    : { protocol: location.slice(0, at), pathname: location.slice(at + 3) };
}

/** The locations in an attribute of a gallery, joined by commas. A file's own name may hold one too. */
export const splitLocations = (text: string | null | undefined): string[] =>
  text ? text.split(/,(?=\w+:\/\/)/) : [];
