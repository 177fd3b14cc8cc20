/** Leave to open a closed record in the editor. It serves the next activation of the patient page alone. */
let isAllowed = false;

export const allowEditClosed = (): void => {
  isAllowed = true;
};

/** Whether it was given; asking uses it up. */
export function takeEditClosed(): boolean {
  const wasAllowed = isAllowed;
  isAllowed = false;
  return wasAllowed;
}
