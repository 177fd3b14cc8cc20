import {
  type ConnectionFrame,
  type RemoteFrame,
  type RemoteFrameType,
  realtimePath,
  silenceLimit,
  tokenRefused,
  type WindowFrame,
} from "../../../../shared/types/frames.ts";
import { accessToken, endpointUrl } from "./endpoint.ts";

/** What the channel tells its listener. */
export type ChannelEvent =
  | { kind: "open"; spark: string; firstConnect: boolean }
  | { kind: "close" }
  /** The server does not know the token any more. */
  | { kind: "refused" }
  | { kind: "frame"; frame: RemoteFrame };

/** The frames that the user interface acts on; it ignores any other. */
const frameTypes: { [T in RemoteFrameType]: true } = {
  MESSAGE: true,
  STATUS: true,
  START: true,
  END: true,
  SAGA_SESSION_CLOSED: true,
  SAGA_SESSION_R_WARNING: true,
  SAGA_SESSION_UNCLAIMED: true,
  OPEN_CANCELLATIONS: true,
  SAGA_SESSION_CANCELED: true,
  PATIENT_CODE_CHANGED: true,
  PATIENT_INFO_CHANGED: true,
  PATIENT_HR_ALTERED: true,
  PROCESS_BUNDLE: true,
  STACK_SET_DATA: true,
  STACK_APPLY_UPDATES: true,
  ECASENKA_DATA: true,
  OPEN_NEW_PATIENT: true,
};

const firstDelay = 500;
const longestDelay = 8000;

/**
 * The window's connection to the data server. It comes back by itself; what is sent while it is down is dropped,
 * since the server's plugins act on frames at once or not at all.
 */
export class RealtimeChannel {
  private socket: WebSocket | undefined;
  private readonly listener: (event: ChannelEvent) => void;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private silence: ReturnType<typeof setTimeout> | undefined;
  private delay = firstDelay;
  private hasConnected = false;
  private isOpen = false;
  private isEnded = false;

  constructor(listener: (event: ChannelEvent) => void) {
    this.listener = listener;
  }

  connect(): void {
    if (this.isEnded) return;
    clearTimeout(this.timer);
    // After a new login the old connection may still stand.
    this.drop();
    const url = new URL(`${endpointUrl()}${realtimePath}`, globalThis.location?.href);
    url.protocol = url.protocol === "https:" ? "wss:" : "ws:";
    url.searchParams.set("token", accessToken() ?? "");
    const socket = new WebSocket(url);
    this.socket = socket;
    socket.onmessage = ({ data }) => {
      if (socket === this.socket) this.receive(JSON.parse(String(data)));
    };
    socket.onclose = ({ code }) => {
      if (socket === this.socket) this.closed(code);
    };
    this.watchSilence();
  }

  /** True when the frame went out. */
  send(frame: WindowFrame): boolean {
    if (!this.isOpen || this.socket?.readyState !== WebSocket.OPEN) return false;
    this.socket.send(JSON.stringify(frame));
    return true;
  }

  /** Connects again at once, for instance when the network is back. */
  retryNow(): void {
    if (!this.isOpen && this.timer) this.connect();
  }

  end(): void {
    this.isEnded = true;
    clearTimeout(this.timer);
    clearTimeout(this.silence);
    this.socket?.close();
  }

  private receive(message: ConnectionFrame | RemoteFrame | object): void {
    this.watchSilence();
    if ("spark" in message) {
      const firstConnect = !this.hasConnected;
      this.hasConnected = true;
      this.isOpen = true;
      this.delay = firstDelay;
      this.listener({ kind: "open", spark: message.spark, firstConnect });
    } else if ("type" in message && message.type in frameTypes) {
      this.listener({ kind: "frame", frame: message });
    }
  }

  /** A pulled cable closes nothing: the server speaks regularly, so its silence tells. */
  private watchSilence(): void {
    clearTimeout(this.silence);
    this.silence = setTimeout(() => {
      this.drop();
      this.closed(1006);
    }, silenceLimit * 1000);
  }

  private drop(): void {
    const { socket } = this;
    this.socket = undefined;
    socket?.close();
  }

  private closed(code: number): void {
    clearTimeout(this.silence);
    const wasOpen = this.isOpen;
    this.isOpen = false;
    if (wasOpen) this.listener({ kind: "close" });
    if (this.isEnded) return;
    if (code === tokenRefused) {
      this.listener({ kind: "refused" });
      return;
    }
    this.timer = setTimeout(() => this.connect(), this.delay);
    this.delay = Math.min(this.delay * 2, longestDelay);
  }
}
