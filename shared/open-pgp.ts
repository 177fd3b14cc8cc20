/*
 * Encrypts or decrypts one text with a password; which of the two is decided by the task's member.
 */
import * as openpgp from "openpgp";

export type OpenPgpTask = { encrypt: string; password: string } | { decrypt: string; password: string };

/** Symmetric encryption with a password alone, in ASCII armour. */
export async function runOpenPgp(task: OpenPgpTask): Promise<string> {
  // Tests that the member is there, not its value, so an empty text is encrypted too.
  if ("encrypt" in task) {
    const message = await openpgp.createMessage({ text: task.encrypt });
    return openpgp.encrypt({ message, passwords: [task.password], format: "armored" });
  }
  const message = await openpgp.readMessage({ armoredMessage: task.decrypt });
  const { data } = await openpgp.decrypt({ message, passwords: [task.password] });
  return data as string;
}
