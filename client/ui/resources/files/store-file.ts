/** A chosen file on its way to where its gallery keeps files. */
import type { FileEntry, GalleryConfig } from "../../../../lib/qzeditors/fields/index.ts";
import { filesConfig } from "../../configs/files-config.ts";
import { createError, normalizeError } from "../../features/errors.ts";
import { toDataAddress } from "../../libs/data-address.ts";
import { save } from "../../sagas/apis/hx-files.ts";
import { isPicture } from "./pictures.ts";

type Saver = NonNullable<GalleryConfig["saver"]>;
type Settings = NonNullable<GalleryConfig["validator"]>;

/**
 * A File whose type is empty is judged by the ending of its name, so x.png without a type still
 * counts as a picture.
 */
const isPictureFile = ({ type, name }: File): boolean => isPicture({ type, path: name });

/** Each gives a message when the file is refused. */
const validators: { [fn: string]: (file: File, settings: Settings) => Promise<string | undefined> } = {
  async smallImage(file, { width: maxWidth, height: maxHeight }) {
    // A file that can't be decoded ends as undefined and is refused like one that is no picture at
    // all.
    const picture = isPictureFile(file) && (await createImageBitmap(file).catch(() => undefined));
    if (!picture) return "Uploaded file is not an image";
    const isTooBig = picture.width > Number(maxWidth) || picture.height > Number(maxHeight);
    // The size counts only when both limits are set. With 200 and 200, a picture of 200 by 200
    // passes and one of 201 by 50 is refused.
    return maxWidth && maxHeight && isTooBig ? "Image is too big" : undefined;
  },
};

const thumbnailSize = 200;

/**
 * The picture is stretched over the whole square whatever its proportions, so 800 by 400 also
 * becomes 200 by 200. Rejects when the file can't be decoded.
 */
async function makeThumbnail(file: File): Promise<Blob> {
  const canvas = new OffscreenCanvas(thumbnailSize, thumbnailSize);
  canvas.getContext("2d")?.drawImage(await createImageBitmap(file), 0, 0, thumbnailSize, thumbnailSize);
  return canvas.convertToBlob({ type: "image/png" });
}

type Locations = Pick<FileEntry, "path" | "thumb">;
interface Stored {
  /**
   * Everything is optional because the answer is only cast to this type, not checked.
   */
  result?: { files?: { [part: string]: { name: string }[] } };
}

const savers: { [fn: string]: (file: File, thumb: Blob | undefined, saver: Saver) => Promise<Locations> } = {
  async hx(file, thumb) {
    const form = new FormData();
    form.append("file", file);
    if (thumb) form.append("thumb", thumb, "thumb.png");
    const answer = await save(filesConfig, form);
    // Has to come before the general check, which would otherwise take this status too and lose
    // the name of the file.
    if (answer.status === 413) throw createError(`Súbor ${file.name} je príliš veľký.`, { statusCode: 413 });
    if (!answer.ok) throw await normalizeError(answer);
    const { result } = (await answer.json()) as Stored;
    const nameOf = (part: string) => result?.files?.[part]?.[0]?.name;
    // A successful status isn't enough: without a name for the stored file there is no path to
    // keep. A missing thumbnail name is no failure and gives null.
    if (!nameOf("file")) throw createError(`Súbor ${file.name} sa nepodarilo uložiť.`);
    return { path: `hx://${nameOf("file")}`, thumb: nameOf("thumb") ? `hx://${nameOf("thumb")}` : null };
  },

  async local(file, thumb, { prefix }) {
    const key = `${prefix}/${file.name}`;
    const thumbKey = `${prefix}/thumb-${file.name}`;
    // localStorage holds only strings, hence the data address.
    localStorage.setItem(key, await toDataAddress(file));
    if (thumb) localStorage.setItem(thumbKey, await toDataAddress(thumb));
    return { path: `local://${key}`, thumb: thumb ? `local://${thumbKey}` : null };
  },
};

/**
 * Only own keys count, so an inherited name such as toString doesn't pass for a saver. The
 * assertions in storeFile rest on this check, which addFiles makes first.
 */
export const canStore = ({ readonly, saver }: GalleryConfig): boolean =>
  !readonly && saver !== null && Object.hasOwn(savers, saver.fn);

/** Why the gallery refuses the file; nothing when it takes it. */
export const refusal = async (file: File, { validator }: GalleryConfig): Promise<string | undefined> =>
  validator ? validators[validator.fn]?.(file, validator) : undefined;

export async function storeFile(file: File, { saver }: GalleryConfig): Promise<FileEntry> {
  // Made before anything is saved, so a picture that can't be decoded fails without leaving a
  // stored file behind.
  const thumb = saver?.thumb && isPictureFile(file) ? await makeThumbnail(file) : undefined;
  const locations = await savers[saver!.fn]!(file, thumb, saver!);
  return { ...locations, name: file.name, type: file.type, size: file.size };
}
