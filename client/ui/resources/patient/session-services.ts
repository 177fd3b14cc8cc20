/** What the record editor asks of the application while a visit is written, by the names that it knows. */
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import type { EditorServices } from "../../../../lib/qzeditors/editor-multi/index.ts";
import { toDate } from "../../../../shared/time-helper.ts";
import { editorHelpers } from "../../commands/session-editor-helpers.ts";
import { orReport, reported } from "../../features/errors.ts";
import { Store } from "../../features/store-adaptor.ts";
import type { SessionData } from "../../models/index.ts";
import { selAppointmentCals, selAppointmentTypes } from "../../reducers/appointments.ts";
import { selConfigLabDef, selCurrentUser, selCurrentUserIdentity } from "../../reducers/current-user.ts";
import type { RootState } from "../../reducers/index.ts";
import { selCurrentPatient, selCurrentPatientSummary } from "../../reducers/patient.ts";
import { postSequence } from "../../sagas/apis/hx-doklad.ts";
import templates, { getTemplateIndex, parseTemplateContent } from "../../sagas/apis/templates.ts";

const read =
  <T>(select: (state: RootState) => T) =>
  (): T =>
    select(Store.instance.getState());

/** The same for every patient, and for a template. */
export const practiceData = {
  currentUser: read(selCurrentUser),
  currentUserIdentity: read(selCurrentUserIdentity),
  appointmentTypes: read(selAppointmentTypes),
  appointmentCals: read(selAppointmentCals),
  configLabDef: read(selConfigLabDef),
};

/** Without the code lists an earlier visit can't be taken over, and nothing would tell why. */
const reportedHelpers: typeof editorHelpers = {
  ...editorHelpers,
  patchHistorySections: (sections) =>
    reported("editorInjected", () => editorHelpers.patchHistorySections(sections)),
};

export const sessionServices = (sessionModel: SessionData): EditorServices => ({
  appData: {
    sessionModel: () => sessionModel,
    templates: () => templates.findAll(true),
    // A rebuild makes a new index, so the editor gets the way to it.
    templateIndex: () => getTemplateIndex,
    parseTemplate: (...args: Parameters<typeof parseTemplateContent>) =>
      reported("editorInjected", () => parseTemplateContent(...args)),
    ...practiceData,
    currentPatient: read(selCurrentPatient),
    currentPatientSummary: read(selCurrentPatientSummary),
    postSequence: (pattern: string) =>
      orReport("editorInjected", () =>
        postSequence(pattern, formatDateTime(toDate(sessionModel.time), "YYYY-MM-DD")),
      ),
    editorHelpers: () => reportedHelpers,
  },
});
