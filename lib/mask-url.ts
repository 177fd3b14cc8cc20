/** An address as logs may keep it: whoever reads a log must not be able to use a logged-in user's token. */
export const maskUrl = (url: string): string => url.replace(/([?&](?:access_token|token)=)[^&#]*/gi, "$1***");
