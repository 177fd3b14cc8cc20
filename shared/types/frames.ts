import type { EcasenkaQueue } from "./ecasenka.ts";
import type { UiMessagePayload } from "./ui-message.ts";

/** The realtime channel below the data server's address; the access token goes into the query `token`. */
export const realtimePath = "realtime";

/**
 * The code with which the server closes a connection whose token it does not accept. Trying again with the same
 * token is useless; after any other code the server may be back in a moment.
 */
export const tokenRefused = 4401;

/** Seconds without any frame after which a window may take its connection for dead: the server sends `{}` in between. */
export const silenceLimit = 60;

/**
 * The first frame of every connection: its id, which the window sends back as the header `spark` of all its REST
 * calls. A new connection has a new id.
 */
export interface ConnectionFrame {
  spark: string;
}

/** Frames that the window acts on, with their payloads. */
export interface RemotePayloads {
  MESSAGE: UiMessagePayload;
  STATUS: UiMessagePayload;
  /** A plugin begins to work for this window. */
  START: { id: string; text: string; from: string; processId: string | null };
  END: { id: string; processId: string | null; error?: true };
  SAGA_SESSION_CLOSED: {
    dataForAfterSave: unknown;
    wasSilent?: boolean;
    emitterIdentity?: string;
    emitterSparkId?: string;
  };
  SAGA_SESSION_R_WARNING: { patientId: string };
  /** The visit that this window has finished belongs to a month that was closed without it. */
  SAGA_SESSION_UNCLAIMED: { month: string; time: string; patient: string };
  /** Barcodes whose cancellation an insurer has not taken. */
  OPEN_CANCELLATIONS: { insurer: string; barcodes: string[] };
  SAGA_SESSION_CANCELED: { dataForAfterSave: unknown; emitterIdentity?: string; emitterSparkId?: string };
  PATIENT_CODE_CHANGED: { patientId: string; old: string; code: string };
  PATIENT_INFO_CHANGED: { identity: string; patientCode: string; data: unknown };
  PATIENT_HR_ALTERED: { patientId: string; patientCode: string; hr: unknown };
  PROCESS_BUNDLE: { url: string };
  STACK_SET_DATA: unknown;
  STACK_APPLY_UPDATES: unknown;
  /** Nothing until the service has told it. */
  ECASENKA_DATA: readonly EcasenkaQueue[] | undefined;
  OPEN_NEW_PATIENT: { code?: string; phone?: string; lastName?: string; firstName?: string };
}

export type RemoteFrameType = keyof RemotePayloads;

/** From the server to a window. */
export type RemoteFrame = {
  [Type in RemoteFrameType]: { type: Type; payload: RemotePayloads[Type] };
}[RemoteFrameType];

/**
 * From a window to the server, which hands it to the plugins. The payload of a frame named "LOGIN_INFO..." is the
 * current user: frames for one window alone reach it only while the `ci` announced there is the identity of its
 * calls, so a window announces itself again after a change of identity.
 */
export interface WindowFrame {
  msg: string;
  payload?: unknown;
  /** The identity in which the user works; one that his account does not have makes the server drop the frame. */
  identity?: string;
}
