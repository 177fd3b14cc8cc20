import { accessToken, apiS, encodePath, queryString } from "./endpoint.ts";

export interface FilesConfig {
  /** Storage container on the data server. */
  container: string;
}

/** The address of a file; it bears the token, since a link or picture sends no headers. */
export const download = ({ container }: FilesConfig, name: string): string => {
  const path = encodePath(["attachments", container, "download", name]);
  return `${apiS.baseUrl}${path}?${queryString({ access_token: accessToken() })}`;
};

export const save = ({ container }: FilesConfig, formData: FormData): Promise<Response> =>
  apiS.fetch(encodePath(["attachments", container, "upload"]), { method: "POST", body: formData });

export const destroy = ({ container }: FilesConfig, name: string): Promise<unknown> =>
  apiS.delete(["attachments", container, "files", name]);
