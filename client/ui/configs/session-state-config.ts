/** Icon and title of each record state. */
export const sessionStateConfig: { readonly [state: string]: { icon: string; title: string } } = {
  0: { icon: "lock_open", title: "open" },
  1: { icon: "lock", title: "closed" },
  2: { icon: "cancel", title: "closed" },
  default: { icon: "comment", title: "default" },
};
export default sessionStateConfig;
