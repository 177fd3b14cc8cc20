// npm run desktop: plain Node, since it installs the packages first.
import { installChromium, installDesktopPrograms, installPackages, runSource } from "./prepare.mjs";

installPackages();
installChromium("Olva opens in a window of Chromium");
installDesktopPrograms();
runSource("modules/desktop/main.ts");
