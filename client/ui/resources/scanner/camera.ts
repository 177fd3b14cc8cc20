/** The cameras of this computer. */

export interface Camera {
  id: string;
  label: string;
}

const turnOff = (stream: MediaStream): void => {
  for (const track of stream.getTracks()) track.stop();
};

/** Until the user allows the camera, the browser lists one without name and id: so he is asked first. */
export async function findCameras(): Promise<Camera[]> {
  turnOff(await navigator.mediaDevices.getUserMedia({ video: true }));
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices
    .filter(({ kind }) => kind === "videoinput")
    .map(({ deviceId, label }) => ({ id: deviceId, label }));
}

/** Shows a camera's picture until the signal comes, which may be while the camera still starts. */
export async function showCamera(
  video: HTMLVideoElement,
  id: string,
  { width, height }: { width: number; height: number },
  signal: AbortSignal,
): Promise<void> {
  const wanted = { width, height, facingMode: "environment", aspectRatio: { min: 1, max: 2 } };
  const stream = await navigator.mediaDevices.getUserMedia({ video: { deviceId: { exact: id }, ...wanted } });
  signal.addEventListener("abort", () => turnOff(stream));
  if (signal.aborted) turnOff(stream);
  video.srcObject = stream;
  await video.play();
}

/** Why there is no picture, for the user. */
export function reasonOf(error: unknown): string {
  // Over plain http a page of another computer has no cameras.
  if (!navigator.mediaDevices) return "Kamera je dostupná len cez https alebo priamo na počítači servera.";
  const { name } = error as DOMException;
  if (name === "NotAllowedError") return "Prehliadač nemá povolený prístup ku kamere.";
  if (name === "NotFoundError") return "Počítač nemá kameru.";
  return "Kameru sa nepodarilo spustiť, možno ju používa iný program.";
}
