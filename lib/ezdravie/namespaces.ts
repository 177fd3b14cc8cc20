/**
 * The namespaces of the national services. They are not published here: a practice puts those of the national
 * specification in the place of ours, which lead nowhere.
 */

/** The registry of patients, health professionals, providers and insurers, version 1. */
export const jruzNamespace = "http://olva.example/nczi/jruz/v1";

/** The management of patients' consents, version 1. */
export const consentNamespace = "http://olva.example/nczi/suhlasy/v1";

/** The allocation of examination records, through which they are searched, version 1. */
export const allocationNamespace = "http://olva.example/nczi/alokacia/v1";
