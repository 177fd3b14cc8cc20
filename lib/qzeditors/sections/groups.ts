/** A group ends at a section of a kind that it does not prefer, or only at the next group. */
export const END_GROUP_ON_NOT_PREFERRED = 0;
export const END_GROUP_ON_OTHER_GROUP = 1;
/** A list of section codes ends the group at the first section of such a kind. */
export type EndGroupRule = typeof END_GROUP_ON_NOT_PREFERRED | typeof END_GROUP_ON_OTHER_GROUP | string[];
