/*
 * Leads a new user through the main places of the shell with a driver.js tour. Steps with an
 * `element` point at the part of the page that the selector finds; those without one stand in the
 * middle of the screen. The selectors are tied to class names in the shell's markup, so a renamed
 * class leaves its step without a target.
 */
import { driver } from "driver.js";
import "driver.js/dist/driver.css";
import { Store } from "../features/store-adaptor.ts";
import { showSidebar } from "../reducers/app.ts";

/** The first walk through the application. Starts in the waiting room. */
export default function startTour(): void {
  // Steps run in the order of the array, and the progress text counts them: the second reads "2 z
  // 6".
  const tour = driver({
    showProgress: true,
    animate: false,
    nextBtnText: "Ďalej",
    prevBtnText: "Späť",
    doneBtnText: "Hotovo",
    progressText: "{{current}} z {{total}}",
    steps: [
      {
        popover: {
          title: "Vitajte v Olve",
          description: "Ukážeme vám, kde čo nájdete. Šípkami idete ďalej a späť, klávesom Esc skončíte.",
        },
      },
      {
        element: ".top-bar .icon-button",
        popover: { title: "Hlavné menu", description: "Všetky obrazovky. Otvoríte ho aj klávesmi Alt+M." },
      },
      {
        element: ".shell-page",
        popover: {
          title: "Čakáreň",
          description: "Pacienti dnešného dňa. Z ktorejkoľvek obrazovky sa sem vrátite klávesom F7.",
        },
      },
      {
        element: ".right-panel",
        popover: {
          title: "Správy",
          description: "Čo vám oznamujú poisťovne, laboratóriá a server ambulancie.",
        },
      },
      {
        element: ".user-avatar",
        popover: {
          title: "Identita",
          description: "Pod akým kódom lekára pracujete. Zmeníte ju klávesmi Alt+I.",
        },
      },
      {
        popover: {
          title: "Klávesy",
          description: "Všetko sa dá ovládať klávesnicou. Zoznam kláves ukáže Alt+Shift+N.",
        },
      },
    ],
  });
  // Put away before the first step is drawn.
  Store.instance.dispatch(showSidebar(false));
  tour.drive();
}
