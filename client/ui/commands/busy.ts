import { ref } from "vue";
import { Store } from "../features/store-adaptor.ts";
import { holdUntilEnd } from "../libs/key-line.ts";
import { redAppBusy, redAppReady, selBusy } from "../reducers/app.ts";
import { samePlace } from "./goals.ts";
import { blurActiveElement, regainFocus } from "./ui-helpers.ts";

const isActive = (): boolean => selBusy(Store.instance.getState()).active > 0;

/**
 * The busy sign: a counter, and an overlay that holds back the mouse while it is above 0. What is typed meanwhile waits,
 * or it would be lost where a workflow replaces the content of the forms.
 */
export class Busy {
  static readonly instance = new Busy();
  /** How much is being read for which nobody has to wait. */
  readonly reading = ref(0);
  private end = (): void => {};

  on(blur = true): void {
    if (!isActive()) {
      const place = samePlace();
      const end = holdUntilEnd();
      this.end = () => end(place);
    }
    if (blur) blurActiveElement();
    Store.instance.dispatch(redAppBusy());
  }

  /** With `force`, whoever else raised the sign does not count. */
  off(force = false): void {
    Store.instance.dispatch(redAppReady({ force }));
    if (isActive()) return;
    this.end();
    regainFocus();
  }

  /** Shows the sign alone, for what changes nothing on the page: the user goes on. */
  async whileReading<Result>(work: () => Promise<Result>): Promise<Result> {
    this.reading.value++;
    try {
      return await work();
    } finally {
      this.reading.value--;
    }
  }
}
