/** What the scripts of the laboratories' portals share. They run in a world of their own beside each page. */
globalThis.olvaPortal = {
  /** Elements with this text, outer ones first. */
  containing: (selector, text, within = document) =>
    [...within.querySelectorAll(selector)].filter((element) => element.textContent.includes(text)),

  /** Until there is one. */
  async waitFor(find, every = 100) {
    for (;;) {
      const found = find();
      if (found) return found;
      await new Promise((resolve) => setTimeout(resolve, every));
    }
  },

  /**
   * Until the page that was asked for has this, too. Some seconds later it leads nowhere else by itself: what follows
   * is the doctor's, also when it never comes.
   */
  async whenReady(find) {
    const found = olvaPortal.waitFor(find);
    await Promise.race([found, new Promise((resolve) => setTimeout(resolve, 5000))]);
    olvaDesktop.send("portal-fills");
    return found;
  },

  address: () => location.pathname + location.search,

  /** Each once, as the portals write them. */
  diagnoses: ({ dgs }) => [
    ...new Set([dgs].flat().flatMap((code) => (code ? String(code).replace(".", "") : []))),
  ],

  /** A foreigner's code ends in "-" and his country. */
  countryOf: (code) => /-(\w+)$/.exec(code ?? "")?.[1],

  /** Once in an opening: each refusal brings the account nearer to being locked. */
  async logIn(portal, fill, refusal) {
    const channel = `${portal}-first-login`;
    if (await olvaDesktop.ask(channel)) {
      await olvaDesktop.ask(channel, true);
      fill();
      return;
    }
    // The host shows the window, and the page stands still until the user has read it.
    olvaDesktop.send(`${portal}-done`, { a: 4 });
    setTimeout(() => alert(refusal), 500);
  },
};
