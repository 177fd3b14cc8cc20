/**
 * What became of a record that was posted to be closed or cancelled. Its prescriptions may be on their way to the
 * insurers long before an answer comes, so a post that seems to have failed is never simply repeated: the record is
 * read first.
 */
import type { Task } from "redux-saga";
import { call, delay, join, put, race, type SagaGenerator, select, spawn, take } from "typed-redux-saga";
import type { Hr } from "../../../../shared/types/record.ts";
import { normalizeError } from "../../features/errors.ts";
import { lockRecord } from "../../libs/record-locks.ts";
import { buildRefKey } from "../../libs/ref-key.ts";
import { StoreModel } from "../../models/index.ts";
import { primusClose, primusOpen, selIsPrimusConnected } from "../../reducers/app.ts";
import type { RootState } from "../../reducers/index.ts";
import { redAddUiMessage } from "../../reducers/messages.ts";
import { hasErr } from "../apis/api-helpers.ts";
import { hxFetchPatientSession } from "../apis/hx-patient.ts";
import { qzSparkId } from "../realtime-sagas.ts";
import type { Worker } from "../saga-helpers.ts";
import { postToHx } from "./hx-post.ts";
import { isUnanswered } from "./write-document.ts";

/** The server waits 35 s for the insurers: a record that is unchanged after this time stays so. */
const patience = 40_000;
/** The answer to the post and the announcement take different ways. */
const announcementDelay = 3000;
export const readTimeout = 10_000;

/** What the server announces of a record that was closed or cancelled, or was to be. */
export interface StateAnswer {
  dataForAfterSave?: {
    /** The plugins refused. */
    error?: true | string | { message?: string };
    session?: Hr;
  };
  wasSilent?: boolean;
  /** This window has just heard of it: what it tried to save came too late. */
  hasRefusedSave?: boolean;
  /** The connection of the window that asked. */
  emitterSparkId?: string;
}

/** The answer; an error when the server refused the post itself. */
export type Outcome = StateAnswer | { err: unknown };

interface Question {
  patientId: string;
  sessionId: string;
  oldState: number | undefined;
  isSilent: boolean;
  /** The connection under which it was posted. The answer names it, also after a reconnect. */
  spark: string | undefined;
  postedAt: number;
  /** The server has done with the post: what is stored now is final. */
  isHandled: boolean;
  answered: Promise<StateAnswer>;
  answer: (answer: StateAnswer) => void;
}

/** By record id. */
const questions = new Map<string, Question>();

/** True when this window waits for news of the record: then the answer belongs to who asked. */
export function takeAnswer(answer: StateAnswer): boolean {
  const question = questions.get(answer.dataForAfterSave?.session?.id ?? "");
  if (question && question.spark === answer.emitterSparkId) question.answer(answer);
  return question !== undefined;
}

export const messageIdOf = (sessionId: string): string => `sessionCloseError|${sessionId}`;

/** As long as the connection holds. Nothing: the record has to be read. */
function* untilAnswered(question: Question, post: Task): SagaGenerator<Outcome | undefined> {
  const { answer, result } = yield* race({
    answer: call(() => question.answered),
    result: join(post),
    lost: take(primusClose.type),
    late: delay(patience),
  });
  if (answer) return answer;
  if (result === undefined) return undefined;
  if (hasErr(result)) {
    const error = yield* call(normalizeError, result.err);
    return isUnanswered(error) ? undefined : { err: error };
  }
  question.isHandled = true;
  if (!selIsPrimusConnected((yield* select()) as RootState)) return undefined;
  const { announced } = yield* race({
    announced: call(() => question.answered),
    late: delay(announcementDelay),
  });
  return announced;
}

/** The record's state on the server; nothing while it can't be told. */
function* readOutcome(question: Question): SagaGenerator<StateAnswer | undefined> {
  const { patientId, sessionId, oldState, isSilent, postedAt } = question;
  const { read } = yield* race({
    read: call(hxFetchPatientSession, patientId, sessionId),
    late: delay(readTimeout),
  });
  if (!read || hasErr(read)) return undefined;
  const session = read as Hr;
  const isUnchanged = session.state === oldState;
  if (isUnchanged && !question.isHandled && Date.now() - postedAt < patience) return undefined;
  const error = "Server nepotvrdil zmenu stavu dekurzu, dekurz ostal bez zmeny. Skúste to znova.";
  const dataForAfterSave = { session, ...(isUnchanged ? { error } : {}) };
  return { dataForAfterSave, wasSilent: isSilent };
}

/** The window goes on; the record alone waits until the server can be asked. */
function* untilKnown(question: Question, onKnown: Worker) {
  const { patientId, sessionId, postedAt } = question;
  const unlock = lockRecord(buildRefKey("session", patientId, sessionId));
  let known: StateAnswer | undefined;
  try {
    while (!known) {
      // Each time: opening another patient takes it away.
      yield* put(
        redAddUiMessage({
          id: messageIdOf(sessionId),
          text: "Server zatiaľ nepotvrdil zmenu stavu dekurzu. Dekurz je dovtedy uzamknutý.",
          severity: 5,
          patient: patientId,
        }),
      );
      const rest = postedAt + patience - Date.now();
      const { answer } = yield* race({
        answer: call(() => question.answered),
        reconnected: take(primusOpen.type),
        again: delay(rest > 0 ? Math.min(rest, readTimeout) : readTimeout),
      });
      known = answer ?? (yield* call(readOutcome, question));
    }
  } finally {
    questions.delete(sessionId);
    unlock();
  }
  yield* call(onKnown, known);
}

/**
 * Posts the record with its new state and waits for what the server makes of it. When that can't be learnt now, it
 * ends with nothing, and `onKnown` hears of it later.
 */
export function* postState(
  record: Hr,
  oldState: number | undefined,
  onKnown: Worker,
  revision?: string,
): SagaGenerator<Outcome | undefined> {
  const { patientId, id: sessionId } = record as { patientId: string; id: string };
  let answer: Question["answer"] = () => {};
  const answered = new Promise<StateAnswer>((resolve) => {
    answer = resolve;
  });
  const question: Question = {
    patientId,
    sessionId,
    oldState,
    isSilent: Boolean(record["silent"]),
    spark: qzSparkId(),
    postedAt: Date.now(),
    isHandled: false,
    answered,
    answer,
  };
  questions.set(sessionId, question);
  // The request goes on when nobody waits for it any more.
  const key = buildRefKey("session", patientId, sessionId);
  const post = yield* spawn(postToHx, key, new StoreModel(record, revision));
  const outcome = (yield* call(untilAnswered, question, post)) ?? (yield* call(readOutcome, question));
  if (outcome) questions.delete(sessionId);
  else yield* spawn(untilKnown, question, onKnown);
  return outcome;
}
