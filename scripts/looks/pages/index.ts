/*
 * Joins the scene generators of the neighbouring modules into one table, from the name of a page
 * to its generator. Importing it drives no window: an async generator takes its first step only
 * when somebody iterates it.
 */
import type { Scenes } from "../place.ts";
import { calendar } from "./calendar.ts";
import { card } from "./card.ts";
import { desktop } from "./desktop.ts";
import { dialogs } from "./dialogs.ts";
import { forms } from "./forms.ts";
import { history } from "./history.ts";
import { login } from "./login.ts";
import { patient } from "./patient.ts";
import { questions } from "./questions.ts";
import { search } from "./search.ts";
import { settings } from "./settings.ts";
import { templates } from "./templates.ts";
import { viewers } from "./viewers.ts";
import { waitingRoom } from "./waiting-room.ts";

/**
 * Object keys such as these are iterated in the order written, so moving an entry also moves it
 * for whoever goes through the table.
 */
export const pages: { [name: string]: Scenes } = {
  login,
  // Before others have opened anybody.
  "waiting-room": waitingRoom,
  patient,
  history,
  card,
  search,
  calendar,
  settings,
  templates,
  forms,
  dialogs,
  questions,
  viewers,
  desktop,
};
