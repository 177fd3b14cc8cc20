import { Store } from "../features/store-adaptor.ts";
import { redAppBusy, redAppReady, selBusy } from "../reducers/app.ts";
import { blurActiveElement, regainFocus } from "./ui-helpers.ts";

/**
 * The busy sign: a counter, and an overlay that holds back mouse and keys while it is above 0. What is typed while
 * a workflow replaces the content of the forms would be lost.
 */
export class Busy {
  static readonly instance = new Busy();

  on(blur = true): void {
    if (blur) blurActiveElement();
    Store.instance.dispatch(redAppBusy());
  }

  /** With `force`, whoever else raised the sign does not count. */
  off(force = false): void {
    Store.instance.dispatch(redAppReady({ force }));
    if (selBusy(Store.instance.getState()).active === 0) regainFocus();
  }
}
