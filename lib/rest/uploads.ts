import { mkdtemp, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { FastifyRequest } from "fastify";
import type { UploadedFile } from "./args.ts";
import { RestError } from "./errors.ts";

/** Enough for everything but imports, which declare a limit of their own. */
export const defaultUploadLimit = 100 * 1024 * 1024;

export interface ReceivedForm {
  fields: { [name: string]: unknown };
  files: UploadedFile[];
  /** Removes the temporary files. */
  remove(): Promise<void>;
}

/** Receives a multipart form: its files go to a temporary folder, a file over the limit refuses the whole form. */
export async function receiveForm(request: FastifyRequest, fileSize: number): Promise<ReceivedForm> {
  const folder = await mkdtemp(join(tmpdir(), "olva-upload-"));
  const remove = () => rm(folder, { recursive: true, force: true });
  const fields: { [name: string]: unknown } = {};
  const files: UploadedFile[] = [];
  try {
    // Its parts would be waited for without end.
    if (request.raw.destroyed) throw new RestError(400, "the caller has gone", "BadRequest");
    for await (const part of request.parts({ limits: { fileSize, fieldSize: fileSize } })) {
      if (part.type === "field") {
        fields[part.fieldname] = part.value;
        continue;
      }
      const path = join(folder, String(files.length));
      // A stream would open the file by itself, also after a caller who went has had the folder removed.
      await writeFile(path, part.file);
      if (part.file.truncated) {
        throw new RestError(413, `${part.filename} is larger than ${fileSize} bytes`, "PayloadTooLarge");
      }
      files.push({
        field: part.fieldname,
        name: part.filename,
        type: part.mimetype,
        size: (await stat(path)).size,
        path,
      });
    }
  } catch (error) {
    await remove();
    throw error;
  }
  return { fields, files, remove };
}
