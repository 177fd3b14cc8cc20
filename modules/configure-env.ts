import { delimiter, join } from "node:path";

const imageFrameworks = "/System/Library/Frameworks/ImageIO.framework/Versions/A/Resources/";

/** Lets this process and its children find the programs and libraries that were installed with the application. */
export function configureEnv(): void {
  const resources = join(import.meta.dirname, "..");
  const { PATH, DYLD_LIBRARY_PATH } = process.env;
  const joined = (...paths: (string | undefined)[]) => paths.filter(Boolean).join(delimiter);
  const changed: { [name: string]: string } = { PATH: joined(PATH, resources) };
  if (process.platform === "darwin")
    changed["DYLD_LIBRARY_PATH"] = joined(
      DYLD_LIBRARY_PATH,
      imageFrameworks,
      join(resources, "dependencies/lib"),
    );
  Object.assign(process.env, changed);
  console.log("override environment paths to:", changed);
}
