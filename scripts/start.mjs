// npm start: plain Node, since it installs the packages first.
import { buildInterface, installPackages, runSource } from "./prepare.mjs";

installPackages();
buildInterface();
runSource("scripts/start.ts");
