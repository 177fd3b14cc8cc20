/** Parts that carry out some of the actions and are still to come; until then these are not offered. */
export const services: {
  /** Address of the drug portal. */
  drugPortal?: string;
} = {};
