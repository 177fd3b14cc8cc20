/** Leave to open a closed record in the editor. It serves the next activation of the patient page alone. */
let isAllowed = false;

export const allowEditClosed = (): void => {
  isAllowed = true;
};
export const clearEditClosed = (): boolean => {
  const wasAllowed = isAllowed;
  isAllowed = false;
  return wasAllowed;
};
export const canEditClosed = (): boolean => isAllowed;
